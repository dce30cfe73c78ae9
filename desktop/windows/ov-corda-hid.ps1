# Reads or changes a feature of the headset's dongle through its control report.
#   -Action query -Command N            prints {"report":[237, ...]}, 16 numbers
#   -Action set-feature -PayloadHex H   writes 15 bytes, prints {"sent":true}
param([string] $Action, [string] $Command, [string] $PayloadHex)
. "$PSScriptRoot\shared\answer.ps1"

Invoke-AndAnswer {
    Add-Type -Path "$PSScriptRoot\shared\Hid.cs" -IgnoreWarnings
    $control = 0xED
    $length = 16
    $dongle = [HidInterface]::Find(0x291D, 0x385D, '', [byte[]] @(), $control, $length)
    try {
        switch ($Action) {
            'query' {
                $dongle.SendOutput([byte[]] ($control, [byte] $Command))
                Start-Sleep -Milliseconds 20 # earlier, the dongle would still return its previous answer
                @{ report = [int[]] $dongle.ReadFeature($control, $length) }
            }
            'set-feature' {
                if ($PayloadHex -notmatch '^([0-9a-f]{2}){15}$') { throw 'The payload must have 15 bytes.' }
                $bytes = for ($at = 0; $at -lt 30; $at += 2) { [Convert]::ToByte($PayloadHex.Substring($at, 2), 16) }
                $dongle.SendFeature([byte[]] (@($control) + $bytes))
                @{ sent = $true }
            }
            default { throw "Unknown action: $Action" }
        }
    } finally {
        $dongle.Dispose()
    }
}
