# Volume and mute of the headset's two audio endpoints: -Flow render (playback) or capture (microphone).
#   -Action inspect              prints {"selected":{...} or null,"reason":"","endpoints":[...]}
#   -Action get                  prints the endpoint {"id","name","isDefault","volume","muted"}
#   -Action set-volume -Value N  0 to 100; prints the endpoint's new state
#   -Action set-mute -Value N    1 or 0; prints the same
#   -Action serve                reads such requests as lines {"id","action","flow","value"} until its input ends,
#                                and answers each with a line {"id","ok":true,"result"} or {"id","ok":false,"error"}
param([string] $Action, [string] $Flow, [string] $Value)
. "$PSScriptRoot\shared\answer.ps1"
. "$PSScriptRoot\shared\headset-endpoints.ps1"

function Get-Status([string] $Flow) {
    $endpoints = @(Get-HeadsetEndpoints $Flow)
    $active = $endpoints | Where-Object { $_.State -eq 1 } | Select-Object -First 1
    $selected = $null
    $reason = Get-MissingReason $endpoints
    if ($active) {
        try { $selected = Get-Record $active } catch { $reason = 'endpoint-unavailable' }
    }
    @{
        selected = $selected
        reason = $reason
        endpoints = @($endpoints | ForEach-Object { @{ id = $_.Id; name = $_.Name; isDefault = $_.IsDefault } })
    }
}

function Get-Record($Endpoint) {
    @{
        id = $Endpoint.Id
        name = $Endpoint.Name
        isDefault = $Endpoint.IsDefault
        volume = $Endpoint.ReadVolume()
        muted = $Endpoint.ReadMuted()
    }
}

function Invoke-Request([string] $Action, [string] $Flow, [string] $Value) {
    if ($Action -eq 'inspect') { return Get-Status $Flow }
    $endpoint = Get-HeadsetEndpoints $Flow | Where-Object { $_.State -eq 1 } | Select-Object -First 1
    if (-not $endpoint) { throw 'The headset''s audio endpoint is not available.' }
    $number = [double]::Parse($Value, [Globalization.CultureInfo]::InvariantCulture)
    switch ($Action) {
        'get' { }
        'set-volume' { $endpoint.SetVolume($number) }
        'set-mute' { $endpoint.SetMuted($number -eq 1) }
        default { throw "Unknown action: $Action" }
    }
    Get-Record $endpoint
}

if ($Action -ne 'serve') {
    if (-not $Value) { $Value = '0' }
    Invoke-AndAnswer { Invoke-Request $Action $Flow $Value }
}

$requests = [System.IO.StreamReader]::new([Console]::OpenStandardInput(), $Utf8)
while ($null -ne ($line = $requests.ReadLine())) {
    if (-not $line.Trim()) { continue }
    $request = $line | ConvertFrom-Json
    try {
        $text = [Convert]::ToString($request.value, [Globalization.CultureInfo]::InvariantCulture)
        $result = Invoke-Request $request.action $request.flow $text
        Write-Answer @{ id = $request.id; ok = $true; result = $result }
    } catch {
        Write-Answer @{ id = $request.id; ok = $false; error = (Get-Reason $_) }
    }
    # Windows releases its audio objects on this thread, and ReadLine would block it.
    [GC]::WaitForPendingFinalizers()
}
