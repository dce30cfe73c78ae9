# Asks the Microsoft Store for a newer version of the app that starts this script. Prints {"available","version"}.
. "$PSScriptRoot\shared\answer.ps1"

Invoke-AndAnswer {
    # Windows PowerShell can't wait for the Store's own kind of task, so .NET converts it.
    Add-Type -AssemblyName System.Runtime.WindowsRuntime
    $null = [Windows.Services.Store.StoreContext,Windows.Services.Store,ContentType=WindowsRuntime]
    $null = [Windows.Services.Store.StorePackageUpdate,Windows.Services.Store,ContentType=WindowsRuntime]
    $updateList = [Collections.Generic.IReadOnlyList[Windows.Services.Store.StorePackageUpdate]]
    $asTask = [System.WindowsRuntimeSystemExtensions].GetMethods() | Where-Object {
        $_.Name -eq 'AsTask' -and $_.GetParameters().Count -eq 1 -and
        $_.GetParameters()[0].ParameterType.Name -eq 'IAsyncOperation`1'
    }
    $question = [Windows.Services.Store.StoreContext]::GetDefault().GetAppAndOptionalStorePackageUpdatesAsync()
    $task = $asTask.MakeGenericMethod($updateList).Invoke($null, @($question))
    $task.Wait()

    $update = $task.Result | Select-Object -First 1
    if (-not $update) { return @{ available = $false; version = '' } }
    $version = $update.Package.Id.Version
    @{ available = $true; version = "$($version.Major).$($version.Minor).$($version.Build).$($version.Revision)" }
}
