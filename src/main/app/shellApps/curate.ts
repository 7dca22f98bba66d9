/*
 * Turns the raw lists of applications found on a system into short, ordered lists for the user.
 * For most file types it drops helpers, installers and test browsers, then ranks the rest by
 * fitness for the extension. HTML extensions take another path, which keeps browsers only. Lists
 * from several sources can be joined by path beforehand.
 */
import { type AppCandidate, defaultFirst } from './types';

const MAX_APPS_IN_LIST = 8;
/**
 * Lower case with the leading dot; callers must lower-case an extension before they look it up.
 */
export const HTML_EXTENSIONS = new Set(['.html', '.htm', '.xhtml']);

const DOCUMENT_KEYWORDS = ['word', 'pages', 'writer', 'wps', 'office'];
const SHEET_KEYWORDS = ['excel', 'numbers', 'calc', 'wps', 'office'];
const SLIDE_KEYWORDS = ['powerpoint', 'keynote', 'impress', 'wps', 'office'];
/**
 * The keywords are searched for inside the lower-cased application name, so they must be lower
 * case themselves. An extension without an entry here simply has no office tier.
 */
const EXT_OFFICE_KEYWORDS: Record<string, string[]> = {
  '.doc': DOCUMENT_KEYWORDS,
  '.docx': DOCUMENT_KEYWORDS,
  '.rtf': DOCUMENT_KEYWORDS,
  '.odt': DOCUMENT_KEYWORDS,
  '.xls': SHEET_KEYWORDS,
  '.xlsx': SHEET_KEYWORDS,
  '.csv': SHEET_KEYWORDS,
  '.ods': SHEET_KEYWORDS,
  '.ppt': SLIDE_KEYWORDS,
  '.pptx': SLIDE_KEYWORDS,
  '.odp': SLIDE_KEYWORDS,
  '.pdf': ['acrobat', 'preview', 'reader', 'foxit', 'evince', 'okular', 'wps'],
};
const EDITOR_KEYWORDS = [
  'code',
  'sublime',
  'vim',
  'emacs',
  'notepad',
  'textedit',
  'text editor',
  'gedit',
  'kate',
  'intellij',
  'webstorm',
  'pycharm',
  'zed',
  'typora',
  'obsidian',
];

const EXCLUDED_BUNDLE_IDS = new Set([
  'com.apple.Automator',
  'com.apple.ScriptEditor2',
  'com.apple.archiveutility',
  'com.apple.installer',
]);
/**
 * The word boundaries keep the match narrow: "Update" and "Updater" are dropped, "Updates" is not.
 * The first pattern has none, so it catches "Uninstaller" too.
 */
const EXCLUDED_NAME_PATTERNS = [/uninstall/i, /\bhelper\b/i, /\bupdater?\b/i, /\binstaller\b/i];
/** Browsers installed by test tools. */
const TEST_BROWSER = /chromium|chrome.*snapshots|puppeteer/i;

const BROWSER_BUNDLE_IDS = new Set([
  'com.apple.Safari',
  'com.google.Chrome',
  'org.mozilla.firefox',
  'com.microsoft.edgemac',
  'com.brave.Browser',
  'com.operasoftware.Opera',
  'com.vivaldi.Vivaldi',
  'company.thebrowser.Browser',
  'org.chromium.Chromium',
]);
/**
 * Tested against both name and path. "msedge" needs its own alternative because \bedge\b finds no
 * word boundary inside it; likewise \barc\b matches "Arc" but not "Archive".
 */
const BROWSER_NAME_PATTERNS = [
  /safari/i,
  /chrom(e|ium)/i,
  /firefox/i,
  /\bedge\b|msedge/i,
  /\bbrave\b/i,
  /\bopera\b/i,
  /vivaldi/i,
  /\barc\b/i,
  /browser|浏览器/i,
];

/** Returns the useful applications for a file type, best first. */
export function curateApps(candidates: AppCandidate[], extension: string): AppCandidate[] {
  if (HTML_EXTENSIONS.has(extension)) return curateBrowserApps(candidates);
  const officeKeywords = EXT_OFFICE_KEYWORDS[extension] ?? [];
  // The lowest number wins and the first match decides. For '.docx', a default "Reader" gets 0,
  // "WPS Office" 1, "Code" 2 and "Zip" 3; equal tiers are sorted by name.
  const tier = ({ isDefault, name }: AppCandidate) => {
    const lower = name.toLowerCase();
    if (isDefault) return 0;
    if (officeKeywords.some(keyword => lower.includes(keyword))) return 1;
    return EDITOR_KEYWORDS.some(keyword => lower.includes(keyword)) ? 2 : 3;
  };
  // Unwanted entries go before the cut, so they take no place in the list. The filter also makes a
  // new array, which leaves the caller's order untouched by the sort.
  return candidates
    .filter(candidate => !isUnwanted(candidate))
    .sort((a, b) => tier(a) - tier(b) || a.name.localeCompare(b.name))
    .slice(0, MAX_APPS_IN_LIST);
}

export function curateBrowserApps(candidates: AppCandidate[]): AppCandidate[] {
  const isBrowser = ({ bundleId, name, path }: AppCandidate) =>
    BROWSER_BUNDLE_IDS.has(bundleId ?? '') ||
    BROWSER_NAME_PATTERNS.some(pattern => pattern.test(name) || pattern.test(path));
  return candidates.filter(isBrowser).sort(defaultFirst).slice(0, MAX_APPS_IN_LIST);
}

function isUnwanted({ bundleId, name, path }: AppCandidate) {
  return (
    EXCLUDED_BUNDLE_IDS.has(bundleId ?? '') ||
    EXCLUDED_NAME_PATTERNS.some(pattern => pattern.test(name)) ||
    path.split('.app/').length > 2 ||
    TEST_BROWSER.test(path)
  );
}

/** Merges lists by path. Later entries overwrite earlier ones, but the default application stays the default. */
export function mergeApps(...lists: AppCandidate[][]): AppCandidate[] {
  const merged = new Map<string, AppCandidate>();
  for (const app of lists.flat()) {
    // Must be read before the entry is replaced. Fields that the later entry lacks survive from
    // the earlier one, but a field present with the value undefined overwrites.
    const isDefault = app.isDefault || merged.get(app.path)?.isDefault === true;
    merged.set(app.path, { ...merged.get(app.path), ...app, isDefault });
  }
  // A Map keeps the position of the first insertion, so an overwritten application stays where it
  // first appeared.
  return [...merged.values()];
}
