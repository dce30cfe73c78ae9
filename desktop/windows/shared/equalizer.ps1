# The equalizer as both of its drivers keep it: whole numbers in a store of settings, one for on and off, ten for the
# bands. Where they lie is the driver's own matter, so each script brings a store with Read and Write.

# Reads, or changes and then reads: what is printed is always what the store holds.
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
