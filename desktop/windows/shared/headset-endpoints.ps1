# Finds the headset among the audio endpoints of Windows.

# Without this option, Add-Type fails at any warning, even about this computer's own settings.
Add-Type -Path "$PSScriptRoot\Audio.cs" -IgnoreWarnings

# Returns the headset's endpoints for one direction, with Windows' default first. Endpoints stay in the list after they
# were used once.
function Get-HeadsetEndpoints([string] $Flow) {
    $direction = @{ render = 0; capture = 1 }[$Flow]
    if ($null -eq $direction) { throw "Unknown flow: $Flow" }
    [AudioEndpoint]::List($direction) |
        Where-Object { $_.Device -match 'VID_291D&PID_385D' -or $_.Name -match 'OV Corda' } |
        Sort-Object -Property IsDefault -Descending
}

# Returns why no endpoint can be used, or '' if one can.
function Get-MissingReason($Endpoints) {
    $states = @($Endpoints | ForEach-Object { $_.State })
    if ($states -contains 1) { return '' }
    if ($states -contains 2) { return 'endpoint-disabled' }
    if ($states -contains 8) { return 'endpoint-unplugged' }
    if ($states -contains 4) { return 'endpoint-disconnected' }
    'endpoint-missing'
}
