import { randomBytes } from 'node:crypto';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { readdir, readFile, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { Command } from './Command';
import { bootedAt, isLeftover, killGroup, listProcesses } from './processes';

const KEEP_OUTPUT_MS = 7 * 24 * 3_600_000;
/** Ended commands of a session whose end nobody has asked for. */
const MAX_ENDED = 20;
/** How soon a background process that ended by itself is forgotten: its number may soon be another's. */
const LOOK_AGAIN_MS = 5_000;

/**
 * Every command that runs or has left something running. A record of each lies beside its output, so that the next
 * start of the gateway can end what a crash left behind.
 */
export class Commands {
  private readonly commands = new Map<string, Command>();
  private readonly look: NodeJS.Timeout;

  constructor(private readonly directory: string) {
    mkdirSync(directory, { recursive: true, mode: 0o700 });
    this.look = setInterval(() => void this.forgetGone(), LOOK_AGAIN_MS).unref();
  }

  start(sessionKey: string, text: string, cwd: string): Command {
    const id = randomBytes(4).toString('hex');
    const command = new Command(id, sessionKey, text, cwd, join(this.directory, `${id}.log`));
    if (!command.pid) return command;
    this.commands.set(id, command);
    try {
      const record = { pid: command.pid, startedAt: command.startedAt };
      writeFileSync(this.recordOf(id), JSON.stringify(record), { mode: 0o600 });
    } catch {
      // On a full disk the agent must still be able to make room.
    }
    return command;
  }

  find(sessionKey: string, id: string): Command | undefined {
    const command = this.commands.get(id);
    return command?.sessionKey === sessionKey ? command : undefined;
  }

  of(sessionKey: string): Command[] {
    return [...this.commands.values()].filter(command => command.sessionKey === sessionKey);
  }

  forget(command: Command): void {
    this.commands.delete(command.id);
    rmSync(this.recordOf(command.id), { force: true });
  }

  endSession(sessionKey: string): void {
    for (const command of this.of(sessionKey)) {
      command.kill();
      this.forget(command);
    }
  }

  dispose(): void {
    clearInterval(this.look);
    for (const command of this.commands.values()) {
      command.kill();
      this.forget(command);
    }
  }

  /** After a crash of the gateway: ends the commands that outlived it and drops old output. */
  async clearLeftovers(): Promise<number> {
    const names = await readdir(this.directory);
    const records = names.filter(name => name.endsWith('.json') && !this.commands.has(name.slice(0, -5)));
    const rows = records.length ? await listProcesses() : [];
    let ended = 0;
    for (const name of records) {
      const file = join(this.directory, name);
      const record = await readRecord(file);
      if (record && isLeftover(record, rows, bootedAt())) {
        killGroup(record.pid);
        ended++;
      }
      await rm(file, { force: true });
    }
    for (const name of names.filter(name => name.endsWith('.log'))) {
      const file = join(this.directory, name);
      const stats = await stat(file).catch(() => undefined);
      if (stats && stats.mtimeMs < Date.now() - KEEP_OUTPUT_MS) await rm(file, { force: true });
    }
    return ended;
  }

  private recordOf(id: string): string {
    return join(this.directory, `${id}.json`);
  }

  private async forgetGone(): Promise<void> {
    const ended = [...this.commands.values()].filter(command => !command.running);
    for (const command of ended) {
      if (!command.gone && !(await command.leftSomething())) rmSync(this.recordOf(command.id), { force: true });
    }
    const gone = ended.filter(command => command.gone);
    for (const command of gone.slice(0, -MAX_ENDED)) this.forget(command);
  }
}

async function readRecord(file: string): Promise<{ pid: number; startedAt: number } | undefined> {
  try {
    const { pid, startedAt } = JSON.parse(await readFile(file, 'utf8'));
    return Number.isInteger(pid) && pid > 1 && Number.isFinite(startedAt) ? { pid, startedAt } : undefined;
  } catch {
    return undefined;
  }
}
