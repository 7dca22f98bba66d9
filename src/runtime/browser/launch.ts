/*
 * Finds an installed browser and starts it with a persistent profile, deciding on the way how its
 * traffic leaves the machine. If the network rules need a proxy, a local guard proxy is started
 * first and the browser is pointed at its port; otherwise the browser connects directly. The
 * caller gets the context together with a `close` that ends both the browser and the guard.
 */
import { chmodSync, mkdirSync } from 'node:fs';
import type { BrowserContext } from 'playwright-core';
import { startGuardProxy } from './guardProxy';
import type { BrowserConfig, NetworkRules } from './rules';

export const NO_BROWSER =
  'No browser was found for the agent. Install Chrome or Chromium, or set CHROME_PATH to its program. Everything else works without it.';

export interface LaunchedBrowser {
  context: BrowserContext;
  executable: string;
  headless: boolean;
  close(): Promise<void>;
}

export async function findBrowser(): Promise<string> {
  const { Launcher } = await import('chrome-launcher');
  // `CHROME_PATH` wins without a look at whether the program exists; if it is unset or empty, the
  // first installation found is used.
  const found = process.env.CHROME_PATH || Launcher.getInstallations()[0];
  if (!found) throw new Error(NO_BROWSER);
  return found;
}

/** Starts the user's browser with a profile of the agent's own. */
export async function launchBrowser(
  profile: string,
  { headless, extraArgs = [] }: BrowserConfig,
  rules: NetworkRules,
): Promise<LaunchedBrowser> {
  const executable = await findBrowser();
  mkdirSync(profile, { recursive: true, mode: 0o700 });
  // The mode given to `mkdirSync` applies only to directories it creates, so a profile that
  // already exists gets its permissions here.
  chmodSync(profile, 0o700);
  const { chromium } = await import('playwright-core');
  const guard = rules.needsProxy ? await startGuardProxy(rules) : undefined;
  // Chromium leaves loopback addresses out of a proxy by default. `<-loopback>` takes that
  // exception back, so that requests to this machine reach the guard too. Without a guard, blocked
  // names are made unresolvable in the browser itself.
  const network = guard
    ? [`--proxy-server=http://127.0.0.1:${guard.port}`, '--proxy-bypass-list=<-loopback>']
    : ['--no-proxy-server', ...(rules.resolverRules ? [`--host-resolver-rules=${rules.resolverRules}`] : [])];
  // On Linux without a display the browser runs hidden even if the settings say `headless: false`.
  const isHidden = headless === true || !hasDisplay();
  try {
    const context = await chromium.launchPersistentContext(profile, {
      executablePath: executable,
      headless: isHidden,
      // The package switches it off by default. Only root can't have it.
      chromiumSandbox: process.getuid?.() !== 0,
      viewport: isHidden ? { width: 1280, height: 800 } : null,
      handleSIGINT: false,
      handleSIGTERM: false,
      handleSIGHUP: false,
      args: [...extraArgs.filter(arg => !arg.startsWith('--proxy-')), ...network, '--hide-crash-restore-bubble'],
    });
    // An error from closing the context is swallowed, so the guard is closed in any case.
    const close = async () => {
      await context.close().catch(() => undefined);
      await guard?.close(true);
    };
    return { context, executable, headless: isHidden, close };
  } catch (error) {
    // The guard is already listening when the launch fails, and nobody else holds a reference to
    // close it.
    await guard?.close(true);
    throw new Error(`The agent's browser did not start: ${(error as Error).message.split('\n')[0]}`);
  }
}

const hasDisplay = () => process.platform !== 'linux' || !!(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
