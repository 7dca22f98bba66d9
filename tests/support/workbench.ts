import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { setTimeout } from 'node:timers/promises';
import type { Browser, Page } from 'puppeteer-core';
import { connectToBrowser, findWindowPage, OPEN_TO_TESTS } from './browser';
import { until } from './until';

export interface WorkbenchOptions {
  /** Where it keeps everything; a fresh directory by default. */
  userData?: string;
  env?: Record<string, string>;
}

/** The built program in a test's hands, without a screen. */
export class Workbench {
  /** The window's page as its user has it. A new one after each start. */
  page!: Page;
  readonly userData: string;
  private env: Record<string, string>;
  /** The process of the running program. */
  pid!: number;
  private browser: Browser | undefined;
  private ended!: Promise<number | null>;
  private hasEnded = false;
  private output = '';

  constructor(userData: string, env: Record<string, string>) {
    this.userData = userData;
    this.env = env;
  }

  /** Its number alone does not tell: the system gives it to another process soon. */
  get running(): boolean {
    return !this.hasEnded && isRunning(this.pid);
  }

  /** Everything that it has printed since the first start. */
  log(): string {
    return this.output;
  }

  async start(): Promise<void> {
    const child = spawn(process.execPath, ['dist/main/index.js'], {
      env: { ...process.env, ...this.env },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    this.pid = child.pid!;
    for (const stream of [child.stdout, child.stderr]) {
      stream.setEncoding('utf8').on('data', chunk => {
        this.output += chunk;
      });
    }
    this.follow(new Promise(resolve => child.once('exit', resolve)));
    const failed = this.ended.then(code => {
      throw new Error(`The workbench ended with code ${code} before its window stood:\n${this.output}`);
    });
    this.page = await Promise.race([this.findPage(), failed]);
  }

  /** What a user does who starts the program although it runs, or opens one of its links. */
  async startAgain(...args: string[]): Promise<{ output: string; code: number }> {
    const child = spawn(process.execPath, ['dist/main/index.js', ...args], { env: { ...process.env, ...this.env } });
    const [output, [code]] = await Promise.all([text(child.stdout), once(child, 'exit')]);
    return { output, code };
  }

  /** The window then opens without the notice that covers it at first. */
  async agreeToPrivacy(): Promise<void> {
    await this.page.evaluate(() => window.desktopBridge.store.set('privacy_agreed', true));
    await this.page.reload();
    // It covers the window while the engine starts, and would take the test's clicks.
    await this.page.waitForFunction(() => !document.querySelector('.splash'));
  }

  /** Until then, a notice may cover the window and take the test's keys. */
  engineRuns(): Promise<unknown> {
    return until(
      () =>
        this.page.evaluate(async () => {
          const { status } = await window.desktopBridge.openclaw.engine.getStatus();
          return status.phase === 'running' && !document.querySelector('.splash');
        }),
      'the agent engine',
      30_000,
    );
  }

  /** Ends it in good order and starts it again with the same user data. */
  async restart(): Promise<void> {
    await this.stop();
    await this.start();
  }

  /** Waits until the program has ended and started itself again. */
  async relaunched(): Promise<void> {
    const before = this.pid;
    await this.browser?.disconnect();
    await this.ended;
    this.pid = await until(() => {
      const { holder } = JSON.parse(readFileSync(join(this.userData, 'shell/address.json'), 'utf8'));
      return holder !== before && holder;
    }, 'the next process');
    this.follow(until(() => !isRunning(this.pid), 'its end', 600_000).then(() => null));
    this.page = await this.findPage();
  }

  /** Answers the exit code. */
  async stop(): Promise<number | null> {
    await this.browser?.disconnect();
    if (this.running) process.kill(this.pid, 'SIGTERM');
    return this.ended;
  }

  /** As a crash would end it. */
  async kill(): Promise<void> {
    if (this.running) process.kill(this.pid, 'SIGKILL');
    await this.ended;
    await this.browserEnded();
  }

  /** Ends the browser as a crash would, and waits until the program has brought its window back. */
  async killBrowser(): Promise<void> {
    const session = await this.browser!.target().createCDPSession();
    const { processInfo } = await session.send('SystemInfo.getProcessInfo');
    process.kill(processInfo.find(({ type }) => type === 'browser')!.id, 'SIGKILL');
    await this.browserEnded();
    this.page = await this.findPage();
  }

  /** Until then, its window could be taken for that of the next browser. */
  private browserEnded(): Promise<unknown> {
    return until(() => !this.browser?.connected, 'the end of the browser');
  }

  private follow(ended: Promise<number | null>): void {
    this.hasEnded = false;
    this.ended = ended;
    ended.finally(() => {
      // A test can start the next process before it hears of the end of the last one.
      if (this.ended === ended) this.hasEnded = true;
    });
  }

  private async findPage(): Promise<Page> {
    this.browser = await connectToBrowser(this.userData);
    const page = await findWindowPage(this.browser);
    await page.waitForFunction(() => document.readyState === 'complete' && 'desktopBridge' in window);
    // The window completes the settings at a first start. It would write over what a test stores meanwhile.
    await page.waitForFunction(async () => {
      const settings = (await window.desktopBridge.store.get('app_config')) as { language_initialized?: boolean };
      return settings?.language_initialized;
    });
    return page;
  }
}

function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0);
  } catch {
    return false;
  }
  // What has ended and waits to be collected has no command.
  const command = `/proc/${pid}/cmdline`;
  return !existsSync(command) || readFileSync(command).length > 0;
}

const started = new Set<Workbench>();

/** What the running programs last printed and what their windows show: the first that one asks for when a test fails. */
export async function describeWorkbenches(): Promise<string> {
  const open = [...started].filter(({ running }) => running);
  const texts = open.map(async workbench => {
    // biome-ignore lint/performance/useDomNodeTextContent: as the user reads it, in lines
    const shown = workbench.page.evaluate(() => document.body.innerText).catch(String);
    const text = await Promise.race([shown, setTimeout(5000, 'no answer', { ref: false })]);
    return `The program printed:\n${workbench.log().slice(-6000)}\nIts window shows:\n${text.slice(-3000)}`;
  });
  return (await Promise.all(texts)).join('\n\n');
}

/** Ends the programs that a failed test has left running. */
export async function killWorkbenches(): Promise<void> {
  await Promise.all([...started].map(workbench => workbench.kill()));
}

let built = false;

/** Starts the program as it is in the sources now. Whoever starts it stops it. */
export async function startWorkbench({ userData, env = {} }: WorkbenchOptions = {}): Promise<Workbench> {
  if (!built) execFileSync(process.execPath, ['scripts/build.mjs'], { stdio: 'inherit' });
  built = true;
  const folder = mkdtempSync(join(tmpdir(), 'workbench-'));
  const home = join(folder, 'home');
  mkdirSync(home);
  const directory = userData ?? env.VORLO_CODE_USER_DATA_DIR ?? join(folder, 'data');
  const workbench = new Workbench(directory, {
    HOME: home,
    USERPROFILE: home,
    CRUBELAI_HEADLESS: '1',
    CRUBELAI_BROWSER_ARGS: OPEN_TO_TESTS,
    VORLO_CODE_USER_DATA_DIR: directory,
    ...env,
  });
  started.add(workbench);
  try {
    await workbench.start();
  } catch (error) {
    console.error(`The program printed:\n${workbench.log()}`);
    await workbench.kill();
    throw error;
  }
  return workbench;
}
