# The headset's equalizer with the driver for Windows 10, which stores its settings with the endpoint in the registry.
# Parameters and answers are those of ov-corda-equalizer.ps1. -ArchivePath names the driver's package: its file
# equalizer.json says {"format":"{...}","first":N} for the place of the first of the eleven settings.
param(
    [string] $Action, [string] $EndpointId, [string] $ArchivePath,
    [string] $Enabled, [string] $Band, [string] $Value, [string] $Bands
)
. "$PSScriptRoot\shared\answer.ps1"
. "$PSScriptRoot\shared\equalizer.ps1"

function Read-SettingsPlace([string] $Archive) {
    Add-Type -AssemblyName System.IO.Compression.FileSystem
    $package = [System.IO.Compression.ZipFile]::OpenRead($Archive)
    try {
        $entry = $package.GetEntry('equalizer.json')
        if (-not $entry) { return $null }
        $reader = [System.IO.StreamReader]::new($entry.Open(), $Utf8)
        $reader.ReadToEnd() | ConvertFrom-Json
    } finally {
        $package.Dispose()
    }
}

Invoke-AndAnswer {
    if (-not ($EndpointId -match '\{[0-9a-f-]{36}\}$')) { throw 'The endpoint''s id is not valid.' }
    $path = "SOFTWARE\Microsoft\Windows\CurrentVersion\MMDevices\Audio\Render\$($Matches[0])\FxProperties"
    $place = Read-SettingsPlace $ArchivePath
    if (-not $place) { return New-Refusal 'driver-required' 'The driver''s package does not describe an equalizer.' }

    $machine = [Microsoft.Win32.RegistryKey]::OpenBaseKey('LocalMachine', 'Registry64')
    $writable = $true
    try {
        $settings = $machine.OpenSubKey($path, $true)
    } catch [System.Security.SecurityException] {
        $writable = $false
        $settings = $machine.OpenSubKey($path)
    }
    if (-not $settings) { return New-Refusal 'driver-required' 'The endpoint has no sound effects.' }
    $store = @{
        Writable = $writable
        Read = { param($setting) $settings.GetValue("$($place.format),$($place.first + $setting)") }
        Write = {
            param($setting, $number)
            if (-not $writable) { throw 'Windows does not let this user change the audio driver''s settings.' }
            $settings.SetValue("$($place.format),$($place.first + $setting)", $number, 'DWord')
        }
    }
    Invoke-Equalizer $store $Action $Enabled $Band $Value $Bands
}
