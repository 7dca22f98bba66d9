/*
 * Turns stored settings of unknown shape into a complete `BrowserWebAccessConfig`. Fields are
 * handled one by one, so an unusable value costs only itself and the rest of the settings survive.
 * Required fields fall back to the defaults of `webAccess`, while optional ones go through
 * `optional`, which adds a key only if there is a value. The nested web fetch settings follow the
 * same pattern in `normalizeWebFetch`.
 */
import { textOrNothing } from '../cowork/text';
import { recordOf } from '../json';
import { parseUrl } from '../url';
import { isValueOf } from '../valueOf';
import { distinctTexts, normalizeBrowserHostnameList } from './hostnames';
import {
  BrowserNetworkMode,
  BrowserProfileMode,
  BrowserSnapshotMode,
  type BrowserWebAccessConfig,
  type BrowserWebFetchConfig,
  defaultBrowserWebAccessConfig as defaults,
} from './webAccess';

/**
 * Fills in what the stored settings lack. Equal settings must result in equal JSON, because the gateway restarts when
 * the text changes: so the fields have a fixed order, and optional ones are left out.
 */
export function normalizeBrowserWebAccessConfig(value: unknown): BrowserWebAccessConfig {
  const stored = recordOf(value);
  // Held in a variable because its length decides whether the field appears: a stored `[]` and no
  // list at all must give the same JSON.
  const extraArgs = normalizeBrowserStringList(stored.extraArgs);
  return {
    browserEnabled: storedOr(stored.browserEnabled, defaults.browserEnabled),
    profileMode: isValueOf(BrowserProfileMode, stored.profileMode) ? stored.profileMode : defaults.profileMode,
    networkMode: isValueOf(BrowserNetworkMode, stored.networkMode) ? stored.networkMode : defaults.networkMode,
    followGlobalProxy: storedOr(stored.followGlobalProxy, defaults.followGlobalProxy),
    allowedHostnames: normalizeBrowserHostnameList(stored.allowedHostnames),
    blockedHostnames: normalizeBrowserHostnameList(stored.blockedHostnames),
    snapshotMode: isValueOf(BrowserSnapshotMode, stored.snapshotMode) ? stored.snapshotMode : defaults.snapshotMode,
    evaluateEnabled: storedOr(stored.evaluateEnabled, defaults.evaluateEnabled),
    ...optional('executablePath', textOrNothing(stored.executablePath)),
    ...optional('cdpUrl', normalizeBrowserCdpUrl(stored.cdpUrl)),
    ...optional('headless', optionalTrue(stored.headless)),
    ...optional('attachOnly', optionalTrue(stored.attachOnly)),
    ...optional('remoteCdpTimeoutMs', optionalNumber(stored.remoteCdpTimeoutMs)),
    ...optional('remoteCdpHandshakeTimeoutMs', optionalNumber(stored.remoteCdpHandshakeTimeoutMs)),
    ...optional('extraArgs', extraArgs.length > 0 ? extraArgs : undefined),
    webFetch: normalizeWebFetch(stored.webFetch),
  };
}

export function normalizeBrowserStringList(value: unknown): string[] {
  // Blank texts and repetitions are dropped, so an argument given twice is kept once, at its first
  // place.
  return distinctTexts(value, text => text.trim());
}

/** Returns the address as it was typed if it can be that of a browser's DevTools endpoint. */
export function normalizeBrowserCdpUrl(value: unknown): string | undefined {
  const text = textOrNothing(value);
  const protocol = text && parseUrl(text)?.protocol;
  return protocol && ['http:', 'https:', 'ws:', 'wss:'].includes(protocol) ? text : undefined;
}

function normalizeWebFetch(value: unknown): BrowserWebFetchConfig {
  const stored = recordOf(value);
  // The fixed order counts here too: `readability` stands between optional fields, and moving it
  // would change the JSON.
  return {
    enabled: storedOr(stored.enabled, defaults.webFetch.enabled),
    followGlobalProxy: storedOr(stored.followGlobalProxy, defaults.webFetch.followGlobalProxy),
    ...optional('timeoutSeconds', optionalNumber(stored.timeoutSeconds)),
    ...optional('maxRedirects', optionalNumber(stored.maxRedirects)),
    ...optional('maxChars', optionalNumber(stored.maxChars)),
    ...optional('userAgent', textOrNothing(stored.userAgent)),
    readability: storedOr(stored.readability, defaults.webFetch.readability),
    ...optional('allowRfc2544BenchmarkRange', optionalTrue(stored.allowRfc2544BenchmarkRange)),
  };
}

/**
 * `??` replaces only null and undefined, so a stored `false` wins over a default of `true`.
 */
const storedOr = (value: unknown, fallback: boolean) => (value ?? fallback) as boolean;

/**
 * Spreading the empty object adds no key, whereas a key holding undefined would still show up in
 * `Object.keys`.
 */
const optional = <Name extends string, Value>(name: Name, value: Value | undefined) =>
  (value === undefined ? {} : { [name]: value }) as { [Key in Name]?: Value };

/**
 * Zero, negative and infinite numbers, NaN and numeric text such as `'30'` all count as not set.
 */
const optionalNumber = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : undefined;

/**
 * A stored `false` is treated like a missing value, so both give the same JSON.
 */
const optionalTrue = (value: unknown): true | undefined => (value === true ? true : undefined);
