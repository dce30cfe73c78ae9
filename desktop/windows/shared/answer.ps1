# Functions for the scripts here. Each script prints one JSON document, or one line on the error stream with exit code
# 1.

$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
$WarningPreference = 'SilentlyContinue' # otherwise PowerShell prints warnings into the answer

$Utf8 = [System.Text.UTF8Encoding]::new($false)
$AnswerStream = [System.IO.StreamWriter]::new([Console]::OpenStandardOutput(), $Utf8)
$AnswerStream.AutoFlush = $true

function Write-Answer($Answer) {
    $AnswerStream.WriteLine((ConvertTo-Json -InputObject $Answer -Compress -Depth 5))
}

# Returns the innermost message. PowerShell and .NET wrap it in others that don't say what went wrong.
function Get-Reason($Failure) {
    $Failure.Exception.GetBaseException().Message
}

# Runs a script's work and prints the answer. The block can see this parameter, so its name must not occur in any
# script.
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
