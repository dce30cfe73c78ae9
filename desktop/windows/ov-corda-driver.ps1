# Installs the headset's audio driver, or only checks its package: a ZIP file with one signed installer.
#   -Action install|verify -ArchivePath P -ExpectedSha256 H -ExpectedSetupVersion a.b.c.d
# Prints {"status":"installed"|"cancelled"|"verified","restartRequired":true|false}.
param([string] $Action, [string] $ArchivePath, [string] $ExpectedSha256, [string] $ExpectedSetupVersion)
. "$PSScriptRoot\shared\answer.ps1"

# Name of the company that signs the installer, as in its certificate.
$Publisher = 'Orvanta'

# Unpacks the package into an empty folder and returns the installer's path. Throws if anything isn't as expected.
$FindSetup = {
    param($Package, $Folder)
    $copy = Join-Path $Folder 'package.zip'
    Copy-Item -LiteralPath $Package.Path -Destination $copy
    if ((Get-FileHash -LiteralPath $copy -Algorithm SHA256).Hash -ne $Package.Sha256) {
        throw 'The driver package is not the expected one.'
    }
    Expand-Archive -LiteralPath $copy -DestinationPath $Folder
    $setup = Get-ChildItem -LiteralPath $Folder -Recurse -Filter '*.exe' | Where-Object {
        $file = $_.VersionInfo
        $parts = $file.FileMajorPart, $file.FileMinorPart, $file.FileBuildPart, $file.FilePrivatePart
        ($parts -join '.') -eq $Package.SetupVersion
    } | Select-Object -First 1
    if (-not $setup) { throw "The driver package has no installer of version $($Package.SetupVersion)." }
    $signature = Get-AuthenticodeSignature -LiteralPath $setup.FullName
    if ($signature.Status -ne 'Valid' -or
        $signature.SignerCertificate.GetNameInfo('SimpleName', $false) -ne $Package.Publisher) {
        throw 'The driver''s installer is not signed by its publisher.'
    }
    $setup.FullName
}

# Runs as administrator. Only administrators can write to its folder, so nobody can replace the file after the check.
$RunSetup = {
    $ErrorActionPreference = 'Stop'
    $folder = New-Item -ItemType Directory -Path (Join-Path $env:ProgramFiles "Orvanta driver $([guid]::NewGuid())")
    try {
        $setup = & $FindSetup $package $folder.FullName
        $installer = Start-Process -FilePath $setup -Wait -PassThru
        $code = $installer.ExitCode
        if ($null -eq $code) { throw 'The installer returned no exit code.' } # a missing exit code would count as 0
        exit $code
    } catch {
        exit 100
    } finally {
        Remove-Item -LiteralPath $folder.FullName -Recurse -Force -ErrorAction SilentlyContinue
    }
}

# Passes the code for the administrator on the command line, because a file could be replaced while Windows asks for
# permission. All values are in one Base64 text, so they can't end the quotes around it.
function Start-AsAdministrator($Package) {
    $json = ConvertTo-Json -InputObject $Package -Compress
    $data = [Convert]::ToBase64String([Text.Encoding]::UTF8.GetBytes($json))
    # Only load modules from Windows itself, because other programs can write to the user's own module folders.
    $code = @"
`$env:PSModulePath = "`$PSHOME\Modules"
`$package = [Text.Encoding]::UTF8.GetString([Convert]::FromBase64String('$data')) | ConvertFrom-Json
`$FindSetup = {$FindSetup}
$RunSetup
"@
    $start = [System.Diagnostics.ProcessStartInfo]::new()
    $start.FileName = "$env:SystemRoot\System32\WindowsPowerShell\v1.0\powershell.exe"
    $start.Arguments = '-NoProfile -NonInteractive -ExecutionPolicy Bypass -EncodedCommand ' +
        [Convert]::ToBase64String([Text.Encoding]::Unicode.GetBytes($code))
    $start.Verb = 'runas'
    $start.UseShellExecute = $true
    $start.WindowStyle = 'Hidden'
    $process = [System.Diagnostics.Process]::Start($start)
    $process.WaitForExit()
    $process.ExitCode
}

Invoke-AndAnswer {
    $package = @{
        Path = $ArchivePath
        Sha256 = $ExpectedSha256
        SetupVersion = $ExpectedSetupVersion
        Publisher = $Publisher
    }
    # Check the package first, so that Windows doesn't ask for permission to install one that can't be installed.
    $folder = New-Item -ItemType Directory -Path (Join-Path $env:TEMP "ov-corda-check-$([guid]::NewGuid())")
    try {
        $null = & $FindSetup $package $folder.FullName
    } finally {
        Remove-Item -LiteralPath $folder.FullName -Recurse -Force -ErrorAction SilentlyContinue
    }
    if ($Action -eq 'verify') { return @{ status = 'verified'; restartRequired = $false } }
    if ($Action -ne 'install') { throw "Unknown action: $Action" }

    try {
        $code = Start-AsAdministrator $package
    } catch {
        if ($_.Exception.GetBaseException().NativeErrorCode -ne 1223) { throw }
        $code = 1223 # the user has refused permission
    }
    switch ($code) {
        0 { @{ status = 'installed'; restartRequired = $false } }
        { $_ -in 1641, 3010 } { @{ status = 'installed'; restartRequired = $true } }
        { $_ -in 1223, 1602 } { @{ status = 'cancelled'; restartRequired = $false } }
        100 { throw 'The driver''s installer could not be run.' }
        default { throw "The driver's installer ended with code $code." }
    }
}
