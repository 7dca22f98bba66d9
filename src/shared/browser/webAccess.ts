/*
 * Defines the choices, the shape and the defaults of the browser settings. Each set of choices is
 * a constant object with a type of the same name, so one import serves for comparing values at run
 * time and for checking them at compile time. The normalizing code tests stored modes against
 * these objects and takes what is missing from the defaults.
 */
import type { ValueOf } from '../valueOf';

/**
 * `as const` keeps the literal texts, from which the type below is derived. A choice added here
 * therefore extends the type as well.
 */
export const BrowserProfileMode = { Managed: 'managed', User: 'user', Custom: 'custom' } as const;
export type BrowserProfileMode = ValueOf<typeof BrowserProfileMode>;

/** The runtime's own names of its browser profiles. */
export const BrowserRuntimeProfile = { Managed: 'openclaw', User: 'user' } as const;
export type BrowserRuntimeProfile = ValueOf<typeof BrowserRuntimeProfile>;

export const BrowserNetworkMode = {
  /** Local and private addresses are allowed. The list of allowed hosts has no effect. */
  ProxyCompatible: 'proxy-compatible',
  /** Local and private addresses are refused, and both lists have effect. */
  Strict: 'strict',
} as const;
export type BrowserNetworkMode = ValueOf<typeof BrowserNetworkMode>;

export const BrowserSnapshotMode = { Default: 'default', Efficient: 'efficient' } as const;
export type BrowserSnapshotMode = ValueOf<typeof BrowserSnapshotMode>;

export interface BrowserWebFetchConfig {
  enabled: boolean;
  followGlobalProxy: boolean;
  timeoutSeconds?: number;
  maxRedirects?: number;
  maxChars?: number;
  userAgent?: string;
  readability: boolean;
  /**
   * Either `true` or absent: `false` is not allowed, so that the unset state has a single form.
   */
  allowRfc2544BenchmarkRange?: true;
}

export interface BrowserWebAccessConfig {
  browserEnabled: boolean;
  profileMode: BrowserProfileMode;
  networkMode: BrowserNetworkMode;
  followGlobalProxy: boolean;
  allowedHostnames: string[];
  blockedHostnames: string[];
  snapshotMode: BrowserSnapshotMode;
  evaluateEnabled: boolean;
  executablePath?: string;
  cdpUrl?: string;
  headless?: true;
  attachOnly?: true;
  remoteCdpTimeoutMs?: number;
  remoteCdpHandshakeTimeoutMs?: number;
  extraArgs?: string[];
  webFetch: BrowserWebFetchConfig;
}

/**
 * Optional fields are missing here on purpose of the type: without a stored value they have no
 * default and stay absent.
 */
export const defaultBrowserWebAccessConfig: BrowserWebAccessConfig = {
  browserEnabled: true,
  profileMode: BrowserProfileMode.Managed,
  networkMode: BrowserNetworkMode.ProxyCompatible,
  followGlobalProxy: true,
  allowedHostnames: [],
  blockedHostnames: [],
  snapshotMode: BrowserSnapshotMode.Efficient,
  evaluateEnabled: true,
  webFetch: { enabled: true, followGlobalProxy: true, readability: true },
};
