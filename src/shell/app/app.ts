import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { SAVING_MS } from '../browser/leftover';
import { registerDeepLinks } from '../desktop/deepLinks/deepLinks';
import { Events } from '../events';
import type { Launch } from '../server/handOver';
import type { AppEvents, On, Shell } from '../types';
import { type OwnCommand, wordsOfThisStart } from './ownCommand';
import { applicationData, downloads } from './paths';

export interface AppOptions {
  /** Short name without spaces, for the program's entries in the system. */
  id: string;
  /** The product's name. Also the name of its folder in the user's application data. */
  name: string;
  version: string;
  /** The folder the program is installed in. */
  root: string;
}

/** Exclusive use of the user data directory. */
export interface Holdings {
  /** Returns false if a running program uses the directory. It has then received this launch. */
  claim(launch: Launch, launched: (launch: Launch) => void): Promise<boolean>;
  release(): Promise<void>;
}

/** Runs the program once per user data directory, and shuts it down in order. */
export class App {
  readonly paths: Shell['app']['paths'];
  readonly packaged = false;
  readonly version: string;
  readonly locale = Intl.DateTimeFormat().resolvedOptions().locale;
  ready = false;
  private events = new Events<AppEvents>();
  private receiveLaunches: () => void = () => undefined;
  /** Launches wait for this, because the user may start the program again while it is still starting. */
  private receivesLaunches = new Promise<void>(resolve => {
    this.receiveLaunches = resolve;
  });
  readonly on: On<AppEvents> = (event, listener) => {
    if (event === 'secondInstance') this.receiveLaunches();
    return this.events.on(event, listener);
  };
  private holdings: Holdings;
  private becomeReady: () => void = () => undefined;
  private readiness = new Promise<void>(resolve => {
    this.becomeReady = resolve;
  });
  private failed = false;
  private next: string[] | undefined;
  private own: Omit<OwnCommand, 'words'>;

  constructor({ id, name, version, root }: AppOptions, holdings: Holdings) {
    this.own = { id, name, variables: {} };
    this.holdings = holdings;
    this.version = version;
    const appData = applicationData();
    this.paths = {
      appData,
      userData: join(appData, name),
      temp: tmpdir(),
      home: homedir(),
      app: root,
      resources: root,
      get downloads() {
        return downloads();
      },
    };
  }

  setUserData(path: string, variables: Record<string, string> = {}): void {
    this.paths.userData = path;
    if (!Object.keys(variables).length) return;
    const { id, name } = this.own;
    this.own = { id: `${id}-${createHash('sha256').update(path).digest('hex').slice(0, 8)}`, name, variables };
  }

  /** For the system, which starts the program for the user. */
  get ownCommand(): OwnCommand {
    return { ...this.own, words: wordsOfThisStart() };
  }

  async lock(): Promise<boolean> {
    const launch = { argv: process.argv, cwd: process.cwd() };
    const held = await this.holdings.claim(launch, async ({ argv, cwd }) => {
      await this.receivesLaunches;
      this.events.emit('secondInstance', argv, cwd);
    });
    if (!held) return false;
    onWake(() => this.events.emit('resume'));
    this.ready = true;
    this.becomeReady();
    return true;
  }

  whenReady(): Promise<void> {
    return this.readiness;
  }

  quit(): void {
    if (!this.events.ask('quit')) this.exit(0);
  }

  /** Closes the browser first: it saves its storage when it is closed. */
  exit(code: number): void {
    const end = () => {
      if (this.next) startAfterUs(this.next);
      process.exit(code || Number(this.failed));
    };
    setTimeout(end, SAVING_MS);
    this.holdings.release().then(end, end);
  }

  /** Shuts down in order, but with a failure code. */
  fail(): void {
    this.failed = true;
    this.quit();
  }

  relaunch(executable?: string): void {
    this.next = executable ? [executable] : wordsOfThisStart();
  }

  deepLinks(schemes: string[]): Promise<void> {
    return registerDeepLinks(this.ownCommand, schemes, this.paths.userData);
  }

  lastWindowClosed(): void {
    this.events.emit('allWindowsClosed');
  }
}

/** Waits until this process has ended and released the lock. */
const WAIT_AND_START = `
const [pid, command, ...args] = process.argv.slice(1);
const timer = setInterval(() => {
  try { process.kill(Number(pid), 0); } catch {
    clearInterval(timer);
    require('node:child_process').spawn(command, args, { stdio: 'inherit', detached: true }).unref();
  }
}, 50);`;

function startAfterUs(command: string[]): void {
  const args = ['--input-type=commonjs', '-e', WAIT_AND_START, '--', String(process.pid), ...command];
  spawn(process.execPath, args, { stdio: 'inherit', detached: true }).unref();
}

const LOOK_MS = 10_000;
const GAP_MS = 20_000;

/** Detects sleep by comparing timers, which pause, with the clock, which goes on. */
function onWake(woke: () => void): void {
  let last = Date.now();
  setInterval(() => {
    const now = Date.now();
    if (now - last > LOOK_MS + GAP_MS) woke();
    last = now;
  }, LOOK_MS).unref();
}
