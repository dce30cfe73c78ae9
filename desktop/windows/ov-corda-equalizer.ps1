# The headset's equalizer on Windows 11, where the system stores the settings of a driver's sound effects.
#   -Action get -EndpointId E
#   -Action set-enabled -EndpointId E -Enabled 1|0
#   -Action set-band -EndpointId E -Band 0..9 -Value -20..20
#   -Action set-state -EndpointId E -Enabled 1|0 -Bands ten values with commas between
# Each prints {"supported","writable","reason","enabled","bands"} with the new state.
param([string] $Action, [string] $EndpointId, [string] $Enabled, [string] $Band, [string] $Value, [string] $Bands)
. "$PSScriptRoot\shared\answer.ps1"
. "$PSScriptRoot\shared\headset-endpoints.ps1"
. "$PSScriptRoot\shared\equalizer.ps1"

# The driver's maker defines these two ids. Setting 1 turns the equalizer on or off, 2 to 11 are the bands.
$EffectContext = ''
$EffectFormat = ''

Invoke-AndAnswer {
    if (-not $EffectContext -or -not $EffectFormat) {
        return New-Refusal 'driver-required' 'The ids of the driver''s settings are not known.'
    }
    $endpoint = Get-HeadsetEndpoints 'render' | Where-Object { $_.Id -eq $EndpointId }
    if (-not $endpoint) { return New-Refusal 'endpoint-missing' '' }
    try {
        $settings = $endpoint.OpenEffectSettings($EffectContext)
    } catch {
        return New-Refusal 'driver-required' (Get-Reason $_)
    }
    $store = @{
        Writable = $true
        Read = { param($setting) $settings.Read($EffectFormat, 1 + $setting) }
        Write = { param($setting, $number) $settings.Write($EffectFormat, 1 + $setting, $number) }
    }
    Invoke-Equalizer $store $Action $Enabled $Band $Value $Bands
}
