/*
 * Finds macOS applications in two ways. For a file, a script run by osascript asks the system
 * which applications can open it and returns them as JSON. For browsers, a fixed table is checked
 * against the application folders, and the system is asked only for the default. The icon search
 * at the end works on the bundle's files alone and also serves the icon extraction.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { RunCommand } from '@main/ground/runCommand';
import type { AppCandidate } from './types';

const SCRIPT_TIMEOUT_MS = 5000;

/**
 * The location is the bundle's name directly inside one of the searched folders.
 */
const MACOS_BROWSER_CANDIDATES = [
  { name: 'Safari', bundleId: 'com.apple.Safari', location: 'Safari.app' },
  { name: 'Google Chrome', bundleId: 'com.google.Chrome', location: 'Google Chrome.app' },
  { name: 'Firefox', bundleId: 'org.mozilla.firefox', location: 'Firefox.app' },
  { name: 'Microsoft Edge', bundleId: 'com.microsoft.edgemac', location: 'Microsoft Edge.app' },
  { name: 'Brave Browser', bundleId: 'com.brave.Browser', location: 'Brave Browser.app' },
  { name: 'Arc', bundleId: 'company.thebrowser.Browser', location: 'Arc.app' },
  { name: 'Opera', bundleId: 'com.operasoftware.Opera', location: 'Opera.app' },
  { name: 'Vivaldi', bundleId: 'com.vivaldi.Vivaldi', location: 'Vivaldi.app' },
];

const runScript = (script: string, run: RunCommand) =>
  run('osascript', ['-l', 'JavaScript', '-e', script], { timeoutMs: SCRIPT_TIMEOUT_MS }).then(output => output.trim());

export async function getAppsMacOS(filePath: string, run: RunCommand): Promise<AppCandidate[]> {
  // A failed script or unreadable output rejects here; the lookup by file turns that into an empty
  // list.
  return JSON.parse(await runScript(lookupScript(path.resolve(filePath)), run));
}

/** Runs in the system's JavaScript host, which can read application bundles. */
function lookupScript(file: string) {
  // The path goes in as a JSON string, so quotes and backslashes in it stay part of the literal.
  // The doubled backslash before '.app' leaves a single one in the script. The icon name in a
  // bundle may lack its ending, so it is tried as given, then with '.icns', then as
  // 'AppIcon.icns'. The last expression is what osascript prints, so it must remain the JSON text.
  return `
ObjC.import('AppKit');
const workspace = $.NSWorkspace.sharedWorkspace;
const files = $.NSFileManager.defaultManager;
const target = $.NSURL.fileURLWithPath(${JSON.stringify(file)});
const text = value => (value && !value.isNil() ? ObjC.unwrap(value) : '') || '';
const preferred = workspace.URLForApplicationToOpenURL(target);
const preferredPath = preferred.isNil() ? '' : text(preferred.path);
const apps = ObjC.unwrap(workspace.URLsForApplicationsToOpenURL(target)).map(url => {
  const path = text(url.path);
  const bundle = $.NSBundle.bundleWithURL(url);
  const info = key => (bundle.isNil() ? '' : text(bundle.objectForInfoDictionaryKey(key)));
  const resources = path + '/Contents/Resources/';
  const icon = info('CFBundleIconFile') || info('CFBundleIconName');
  const icons = [icon, icon && !icon.endsWith('.icns') ? icon + '.icns' : '', 'AppIcon.icns'].filter(Boolean);
  return {
    name: info('CFBundleDisplayName') || info('CFBundleName') || path.split('/').pop().replace(/\\.app$/, ''),
    bundleId: bundle.isNil() ? '' : text(bundle.bundleIdentifier),
    path,
    isDefault: path === preferredPath,
    iconPath: icons.map(name => resources + name).find(file => files.fileExistsAtPath(file)) || '',
  };
});
apps.sort((a, b) => Number(b.isDefault) - Number(a.isDefault) || a.name.localeCompare(b.name));
JSON.stringify(apps);`;
}

/**
 * Asks about a web address instead of a file, because the application for HTML files can be
 * another one than the default browser.
 */
const DEFAULT_BROWSER_SCRIPT = `
ObjC.import('AppKit');
const url = $.NSWorkspace.sharedWorkspace.URLForApplicationToOpenURL($.NSURL.URLWithString('http://localhost/'));
url.isNil() ? '' : ObjC.unwrap(url.path);`;

function getDefaultBrowserPathMacOS(run: RunCommand): Promise<string> {
  // If the question fails, the browsers are still listed, just without a default.
  return runScript(DEFAULT_BROWSER_SCRIPT, run).catch(() => '');
}

/** Finds installed browsers, including those that are not registered for web pages. */
export async function discoverBrowserAppsMacOS(
  run: RunCommand,
  folders = ['/Applications', '/System/Applications', path.join(os.homedir(), 'Applications')],
): Promise<AppCandidate[]> {
  const defaultPath = await getDefaultBrowserPathMacOS(run);
  return MACOS_BROWSER_CANDIDATES.flatMap(({ name, bundleId, location }) => {
    // The first folder that holds the bundle wins, so a browser installed twice appears once.
    const bundle = folders.map(folder => path.join(folder, location)).find(candidate => fs.existsSync(candidate));
    if (!bundle) return [];
    const iconPath = findMacOSAppIconPath(bundle);
    // The default is recognized by its exact path, so a second copy in another folder is not
    // marked.
    return [{ name, bundleId, path: bundle, isDefault: bundle === defaultPath, iconPath }];
  });
}

export function findMacOSAppIconPath(bundle: string): string | undefined {
  const resources = path.join(bundle, 'Contents/Resources');
  let names: string[];
  try {
    names = fs.readdirSync(resources);
  } catch {
    return undefined;
  }
  // The usual names must match exactly, 'AppIcon.icns' before 'app.icns'. Otherwise the first icon
  // file counts whose name does not point to documents or toolbars: of 'document.icns' and
  // 'firefox.icns' the second is taken.
  const name =
    ['AppIcon.icns', 'app.icns'].find(usual => names.includes(usual)) ??
    names.find(other => /\.icns$/i.test(other) && !/document|file|toolbar/i.test(other));
  return name && path.join(resources, name);
}
