import { runTool } from '../desktop/run';
import { ProxyFile } from './proxyFile/proxyFile';
import {
  chooseProxy,
  describeProxy,
  firstProxyOf,
  isLoopback,
  type ProxyRules,
  rulesOfEnvironment,
  rulesOfGnome,
  rulesOfMac,
  rulesOfWindows,
} from './proxyRules';

const FRESH_MS = 30_000;
/** Offices seldom change their proxy files. */
const FILE_FRESH_MS = 30 * 60_000;
const INTERNET_SETTINGS = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings';

interface OpenFile {
  address: string;
  /** When to read it again. */
  until: number;
  loaded: Promise<ProxyFile | undefined>;
}

/** Finds the proxies from the system's settings and the environment. */
export class Proxies {
  // Read at the start, because the program sets these variables for its child processes later.
  private environment = rulesOfEnvironment(process.env);
  private system: Promise<ProxyRules | undefined> | undefined;
  private readAt = 0;
  private file: OpenFile | undefined;
  mode: 'system' | 'direct' = 'system';

  /** Takes the built script that runs proxy files. */
  constructor(
    private readonly thread: string,
    private readonly readSystem = readSystemRules,
  ) {}

  /** Returns the proxy for an address in the current mode, or an empty text. */
  async find(url: string): Promise<string> {
    if (this.mode === 'direct') return '';
    const rules = await this.rules();
    return (rules?.file ? firstProxyOf(await this.askFile(rules.file, url)) : chooseProxy(rules, url)) ?? '';
  }

  /** Returns the system's rule for an address, regardless of the mode. */
  async describe(url: string): Promise<string> {
    const rules = await this.rules();
    return rules?.file ? this.askFile(rules.file, url) : describeProxy(chooseProxy(rules, url));
  }

  private async rules(): Promise<ProxyRules | undefined> {
    if (this.environment) return this.environment;
    if (!this.system || performance.now() - this.readAt > FRESH_MS) {
      this.readAt = performance.now();
      this.system = this.readSystem();
    }
    return this.system;
  }

  private async askFile(address: string, url: string): Promise<string> {
    const file = isLoopback(new URL(url).hostname) ? undefined : await this.openFile(address);
    return file ? file.ask(url) : describeProxy(undefined);
  }

  private openFile(address: string): Promise<ProxyFile | undefined> {
    const old = this.file;
    if (old?.address === address && performance.now() < old.until) return old.loaded;
    const file: OpenFile = {
      address,
      until: performance.now() + FILE_FRESH_MS,
      loaded: ProxyFile.load(address, this.thread).catch(error => {
        console.warn(`[Shell] The proxy file ${address} could not be read: ${error.message}`);
        // A computer may come back to the office.
        file.until = performance.now() + FRESH_MS;
        return undefined;
      }),
    };
    this.file = file;
    void old?.loaded.then(before => before?.close());
    return file.loaded;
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
