import { runTool } from '../desktop/run';
import {
  chooseProxy,
  describeProxy,
  type ProxyRules,
  rulesOfEnvironment,
  rulesOfGnome,
  rulesOfMac,
  rulesOfWindows,
} from './proxyRules';

const FRESH_MS = 30_000;
const INTERNET_SETTINGS = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings';

/** Finds the proxies from the system's settings and the environment. */
export class Proxies {
  // Read at the start, because the program sets these variables for its child processes later.
  private environment = rulesOfEnvironment(process.env);
  private system: Promise<ProxyRules | undefined> | undefined;
  private readAt = 0;
  mode: 'system' | 'direct' = 'system';

  /** Returns the proxy for an address in the current mode, or an empty text. */
  async find(url: string): Promise<string> {
    if (this.mode === 'direct') return '';
    return chooseProxy(await this.rules(), url) ?? '';
  }

  /** Returns the system's rule for an address, regardless of the mode. */
  async describe(url: string): Promise<string> {
    return describeProxy(chooseProxy(await this.rules(), url));
  }

  private async rules(): Promise<ProxyRules | undefined> {
    if (this.environment) return this.environment;
    if (!this.system || performance.now() - this.readAt > FRESH_MS) {
      this.readAt = performance.now();
      this.system = readSystemRules();
    }
    return this.system;
  }
}

async function readSystemRules(): Promise<ProxyRules | undefined> {
  if (process.platform === 'darwin') return read(rulesOfMac, 'scutil', '--proxy');
  if (process.platform === 'win32') return read(rulesOfWindows, 'reg', 'query', INTERNET_SETTINGS);
  return read(rulesOfGnome, 'gsettings', 'list-recursively', 'org.gnome.system.proxy');
}

async function read(parse: (output: string) => ProxyRules | undefined, command: string, ...args: string[]) {
  const outcome = await runTool(command, args);
  return outcome.ok ? parse(outcome.output) : undefined; // a system without the tool has no such settings
}
