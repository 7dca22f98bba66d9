/*
 * Asks the Windows registry, through one PowerShell script, which programs can open files of a
 * given extension. The script collects candidates from the Open With entries of the extension,
 * from the user's recently used programs and from the machine's registered applications. It finds
 * the executable in each open command, leaves out those that don't exist on disk and prints the
 * rest as JSON. The function below starts the script, parses that output and puts the default
 * program first.
 */
import path from 'node:path';
import type { RunCommand } from '@main/ground/runCommand';
import { type AppCandidate, defaultFirst } from './types';

const SCRIPT_TIMEOUT_MS = 10_000;

/** The extension is passed as an environment variable, so that it can't inject code. */
const LOOKUP_SCRIPT = `
$ErrorActionPreference = 'SilentlyContinue'
[Console]::OutputEncoding = [System.Text.Encoding]::UTF8
$ext = $env:CRUBELAI_EXTENSION
$classes = 'Registry::HKEY_CLASSES_ROOT'
$fileExts = "Registry::HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\FileExts\\$ext"
$candidates = @{}
foreach ($key in "$classes\\$ext\\OpenWithProgids", "$fileExts\\OpenWithProgids") {
  $item = Get-Item -LiteralPath $key
  if ($item) { foreach ($name in $item.GetValueNames()) { if ($name -and $name -ne '(default)') { $candidates[$name] = $name } } }
}
$list = Get-Item -LiteralPath "$fileExts\\OpenWithList"
if ($list) {
  foreach ($letter in "$($list.GetValue('MRUList'))".ToCharArray()) {
    $exe = $list.GetValue("$letter")
    if ($exe) { $candidates["APP:$exe"] = $exe }
  }
}
$registered = Get-Item -LiteralPath 'Registry::HKEY_LOCAL_MACHINE\\SOFTWARE\\RegisteredApplications'
if ($registered) {
  foreach ($name in $registered.GetValueNames()) {
    if ($name -like 'PS*') { continue }
    $associations = Get-Item -LiteralPath "Registry::HKEY_LOCAL_MACHINE\\$($registered.GetValue($name))\\FileAssociations"
    $progId = if ($associations) { $associations.GetValue($ext) }
    if ($progId) { $candidates[$progId] = $progId }
  }
}
$choice = Get-Item -LiteralPath "$fileExts\\UserChoice"
$default = if ($choice) { "$($choice.GetValue('ProgId'))" } else { '' }
$apps = @()
foreach ($key in $candidates.Keys) {
  $progId = $candidates[$key]
  $name = ''
  if ($key.StartsWith('APP:')) {
    $command = (Get-Item -LiteralPath "$classes\\Applications\\$progId\\shell\\open\\command").GetValue('')
  } else {
    $command = (Get-Item -LiteralPath "$classes\\$progId\\shell\\open\\command").GetValue('')
    $name = (Get-Item -LiteralPath "$classes\\$progId").GetValue('')
  }
  if (-not $command) { continue }
  $exe = if ($command -match '"([^"]+)"') { $matches[1] } else { ($command -split ' ')[0] }
  if (-not $exe -or -not (Test-Path -LiteralPath $exe)) { continue }
  if (-not $name) {
    $info = (Get-Item -LiteralPath $exe).VersionInfo
    $name = if ($info.FileDescription) { $info.FileDescription } elseif ($info.ProductName) { $info.ProductName } else { [IO.Path]::GetFileNameWithoutExtension($exe) }
  }
  $isDefault = $default -and ($progId -ieq $default -or $key -ieq $default)
  $apps += [pscustomobject]@{ name = "$name"; path = "$exe"; isDefault = [bool]$isDefault }
}
ConvertTo-Json -InputObject @($apps) -Compress`;

/**
 * The script keeps its candidates in a table, by ProgId, or by "APP:" and the executable's name
 * for recently used programs, so an entry found in several places counts once. The default is the
 * candidate that matches the ProgId in UserChoice. Errors in the script are silenced, because many
 * of the keys it looks up don't exist for a given extension.
 */
export async function getAppsWindows(extension: string, run: RunCommand): Promise<AppCandidate[]> {
  // The registry names extensions with their dot, so "pdf" and ".pdf" both become ".pdf".
  const dotted = extension.startsWith('.') ? extension : `.${extension}`;
  const env = { CRUBELAI_EXTENSION: dotted };
  // Without -NoProfile, the user's profile scripts would run first, and anything they print would
  // mix with the JSON.
  const output = await run('powershell', ['-NoProfile', '-Command', LOOKUP_SCRIPT], {
    timeoutMs: SCRIPT_TIMEOUT_MS,
    env,
  });
  // Blank output counts as an empty list, because JSON.parse('') throws. Output that isn't JSON
  // still throws, and the caller gets the error.
  const found = JSON.parse(output.trim() || '[]');
  // Wrapping and flattening accepts a lone object as well as an array. An entry without a name is
  // called after its file: C:\Apps\Foo.exe becomes "Foo". path.win32 splits at backslashes on
  // whichever system this runs.
  return [found]
    .flat()
    .map(({ name, path: executable, isDefault }) => ({
      name: name || path.win32.basename(executable).replace(/\.exe$/i, ''),
      path: executable,
      isDefault: Boolean(isDefault),
    }))
    .sort(defaultFirst);
}
