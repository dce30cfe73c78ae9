# The equalizer in the form that both of its drivers store it: whole numbers, one for on and off and ten for the bands.
# Each driver has its own place for them, so each script provides a store with Read and Write.

# Reads the equalizer, after changing it if requested. The output is always what is stored.
function Invoke-Equalizer($Store, [string] $Action, [string] $Enabled, [string] $Band, [string] $Value, [string] $Bands) {
    if ($null -eq (& $Store.Read 0)) { return New-Refusal 'driver-required' 'The audio driver has no equalizer.' }
    switch ($Action) {
        'get' { }
        'set-enabled' { & $Store.Write 0 ([int] $Enabled) }
        'set-band' { & $Store.Write (1 + [int] $Band) ([int] $Value) }
        'set-state' {
            $values = $Bands.Split(',')
            for ($index = 0; $index -lt 10; $index++) { & $Store.Write (1 + $index) ([int] $values[$index]) }
            & $Store.Write 0 ([int] $Enabled)
        }
        default { throw "Unknown action: $Action" }
    }
    @{
        supported = $true
        writable = $Store.Writable
        reason = ''
        enabled = (& $Store.Read 0) -eq 1
        bands = @(1..10 | ForEach-Object { [int] (& $Store.Read $_) })
    }
}

function New-Refusal([string] $Reason, [string] $Diagnostic) {
    @{
        supported = $false
        writable = $false
        reason = $Reason
        enabled = $false
        bands = @(0) * 10
        diagnostic = $Diagnostic
    }
}
