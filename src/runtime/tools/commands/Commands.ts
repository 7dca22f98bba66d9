/*
 * Keeps the commands of all sessions by id, so that a later call can find, hand over or end them.
 * A started command is held in the map and recorded in the ledger. Its record goes once the whole
 * process group has ended, while the map keeps it a while longer for its result. A timer does this
 * upkeep until dispose.
 */
import { randomBytes } from 'node:crypto';
import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { Command } from './Command';
import type { ProcessLedger } from './ProcessLedger';

const KEEP_OUTPUT_MS = 7 * 24 * 3_600_000;
/** How many ended commands to remember whose result was never read. */
const MAX_ENDED = 20;
/** How often to check background processes. The system can reuse the id of an ended one. */
const LOOK_AGAIN_MS = 5_000;

/** All commands that are running or have left background processes, with their output. */
export class Commands {
  private readonly commands = new Map<string, Command>();
  private readonly look: NodeJS.Timeout;

  constructor(private readonly ledger: ProcessLedger) {
    this.look = setInterval(() => void this.forgetGone(), LOOK_AGAIN_MS).unref();
  }

  start(sessionKey: string, text: string, cwd: string, env?: Record<string, string>): Command {
    // Names the log and the ledger record as well.
    const id = randomBytes(4).toString('hex');
    const command = new Command(id, sessionKey, text, cwd, join(this.ledger.directory, `${id}.log`), env);
    // Without a pid the shell never started. The command is returned unregistered, and its `ended`
    // rejects for the caller.
    if (command.pid) {
      this.commands.set(id, command);
      this.ledger.add(id, { pid: command.pid, startedAt: command.startedAt });
    }
    return command;
  }

  /**
   * An id of another session gives undefined, just like an unknown one.
   */
  find(sessionKey: string, id: string): Command | undefined {
    const command = this.commands.get(id);
    return command?.sessionKey === sessionKey ? command : undefined;
  }

  of(sessionKey: string): Command[] {
    return [...this.commands.values()].filter(command => command.sessionKey === sessionKey);
  }

  /**
   * Does not kill. Callers that want the processes gone must do that first, as the id is lost
   * afterwards.
   */
  forget(command: Command): void {
    this.commands.delete(command.id);
    this.ledger.remove(command.id);
  }

  handOver(from: string, to: string): void {
    for (const command of this.of(from)) command.sessionKey = to;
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

  async dropOldOutput(): Promise<void> {
    const { directory } = this.ledger;
    for (const name of await readdir(directory)) {
      if (!name.endsWith('.log')) continue;
      const file = join(directory, name);
      // A file that vanished since the listing is skipped.
      const stats = await stat(file).catch(() => undefined);
      if (stats && stats.mtimeMs < Date.now() - KEEP_OUTPUT_MS) await rm(file, { force: true });
    }
  }

  private async forgetGone(): Promise<void> {
    const ended = [...this.commands.values()].filter(command => !command.running);
    for (const command of ended) {
      // leftSomething also sets `gone`, which the filter below relies on.
      if (!command.gone && !(await command.leftSomething())) this.ledger.remove(command.id);
    }
    const gone = ended.filter(command => command.gone);
    // The map keeps the order of starting. With 23 gone commands, the three started first are
    // forgotten; with 20 or fewer, the slice is empty.
    for (const command of gone.slice(0, -MAX_ENDED)) this.forget(command);
  }
}
