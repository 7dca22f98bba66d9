/*
 * Turns the state of a command into a tool result: its unreported output, notes in brackets, and
 * details for the program. It also changes that state, since each call moves the mark `reported`
 * forward and drops a command of which nothing runs any more.
 */
import { failure, textResult } from '../results';
import type { ToolResult } from '../types';
import type { Command } from './Command';
import type { Commands } from './Commands';
import { MAX_FILE_BYTES } from './output';

/** Returns the new output and the state of a command. */
export async function report(commands: Commands, command: Command, stopped = false): Promise<ToolResult> {
  const { id, output, exitCode, running } = command;
  const text = output.text(command.reported).trimEnd();
  // Must follow the reading of the text, with no await in between, or output arriving meanwhile
  // would never be shown. With 300 bytes reported of 500, this call shows the last 200 and the
  // next starts at 500.
  command.reported = output.total;
  const goesOn = running || (await command.leftSomething());
  if (!goesOn) commands.forget(command);

  const seconds = Math.round(command.durationMs / 1_000);
  const notes: string[] = [];
  if (output.file) notes.push(`${output.total > MAX_FILE_BYTES ? 'first 64 MiB' : 'whole output'}: ${output.file}`);
  if (stopped) notes.push('stopped');
  else if (running) notes.push(`still running after ${seconds} s; sessionId ${id}`);
  else if (exitCode) notes.push(`exit code ${exitCode}`);
  if (goesOn && !running) notes.push(`something it started still runs; sessionId ${id}`);

  const details = {
    ...(!running && { exitCode }),
    durationMs: command.durationMs,
    ...(goesOn && { sessionId: id }),
    ...(output.file && { outputPath: output.file }),
  };
  // "(no output)" stands only where there are no notes either: a silent exit with code 1 gives
  // just "[exit code 1]".
  const words = [text || (notes.length ? '' : '(no output)'), notes.length ? `[${notes.join('; ')}]` : '']
    .filter(Boolean)
    .join('\n');
  return (exitCode ? failure : textResult)(words, details);
}
