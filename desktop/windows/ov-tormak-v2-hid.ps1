# Reads short values of the Tormak V2 mouse.
#   -Commands 02,1a   prints {"reports":["050201000000","051a0a000000"]}
param([string] $Commands)
. "$PSScriptRoot\shared\answer.ps1"

Invoke-AndAnswer {
    Add-Type -Path "$PSScriptRoot\shared\Hid.cs" -IgnoreWarnings
    $short = 5
    $length = 6 # the mouse doesn't answer if more than 8 bytes are requested
    # Four zeros after a command select what is read next. Anything else would be written.
    $questions = @($Commands.Split(',') | ForEach-Object {
        , [byte[]] ($short, [Convert]::ToByte($_, 16), 0, 0, 0, 0)
    })
    $mouse = [HidInterface]::Find(0x258A, 0x1007, 'tormak', $questions[0], $short, $length)
    try {
        $reports = foreach ($question in $questions) {
            $mouse.SendFeature($question)
            [BitConverter]::ToString($mouse.ReadFeature($short, $length)).Replace('-', '').ToLowerInvariant()
        }
        @{ reports = [string[]] $reports }
    } finally {
        $mouse.Dispose()
    }
}
