# Every script here answers with one JSON document, or with one line on the error stream and exit code 1.

$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
$WarningPreference = 'SilentlyContinue' # PowerShell prints warnings where the answer goes

$Utf8 = [System.Text.UTF8Encoding]::new($false)
$AnswerStream = [System.IO.StreamWriter]::new([Console]::OpenStandardOutput(), $Utf8)
$AnswerStream.AutoFlush = $true

function Write-Answer($Answer) {
    $AnswerStream.WriteLine((ConvertTo-Json -InputObject $Answer -Compress -Depth 5))
}

# .NET wraps its own message into PowerShell's; only the innermost says what went wrong.
function Get-Reason($Failure) {
    $Failure.Exception.GetBaseException().Message
}

# A block sees the variables of whoever runs it, so this parameter has a name that no script uses.
function Invoke-AndAnswer([scriptblock] $WorkOfTheScript) {
    try {
        Write-Answer (& $WorkOfTheScript)
    } catch {
        $errors = [System.IO.StreamWriter]::new([Console]::OpenStandardError(), $Utf8)
        $errors.WriteLine((Get-Reason $_))
        $errors.Flush()
        exit 1
    }
    exit 0
}
