import fs from 'node:fs';
import path from 'node:path';
import { inspect } from 'node:util';
import { APP_NAME } from '@main/ground/constants';
import { type LogEntry, listLogFiles, recentLogEntries } from './logFiles';

type Level = 'error' | 'warn' | 'info' | 'debug';

export const LOG_MAX_SIZE = 80 * 1024 * 1024;
const LOG_RETENTION_DAYS = 7;
const MAIN_LOG_RE = /^main-\d{4}-\d{2}-\d{2}(\.old)?\.log$/;
const CONSOLE_LEVELS = { log: 'info', info: 'info', warn: 'warn', error: 'error', debug: 'debug' } as const;

let directory = '';
let current = { path: '', size: 0 };
/** The formatted time, updated once a second. */
let clock = { second: 0, text: '', file: '' };

export function getLogFilePath(now = new Date()): string {
  return path.join(directory, `main-${now.toISOString().slice(0, 10)}.log`);
}

/** Also writes all console output to the log file of the day. Has to be called before any output. */
export function initLogger(logDirectory: string) {
  directory = logDirectory;
  clock.second = 0;
  fs.mkdirSync(directory, { recursive: true });
  captureConsole();
  removeOldLogs();
  const rule = '='.repeat(60);
  for (const line of [rule, `${APP_NAME} started (${process.platform} ${process.arch})`, rule]) writeLine('info', line);
}

/** An uncaught error affects only one service, so the program continues. */
export function logUncaughtErrors() {
  process.on('uncaughtException', error => console.error('[Main] Uncaught exception:', error));
  process.on('unhandledRejection', reason => console.error('[Main] Unhandled rejection:', reason));
}

export function getRecentMainLogEntries(): LogEntry[] {
  return recentLogEntries(directory, MAIN_LOG_RE, LOG_RETENTION_DAYS);
}

function removeOldLogs() {
  for (const { filePath, age } of listLogFiles(directory, MAIN_LOG_RE)) {
    if (age <= LOG_RETENTION_DAYS * 24 * 60 * 60 * 1000) continue;
    try {
      fs.rmSync(filePath);
    } catch {
      // A log file that can't be deleted must not prevent the start.
    }
  }
}

function captureConsole() {
  // A closed terminal must not end the program.
  process.stdout.on('error', () => {});
  process.stderr.on('error', () => {});
  // In a terminal, show only what needs attention. When the output goes to a file, write everything.
  const isQuiet = process.stdout.isTTY;
  for (const [method, level] of Object.entries(CONSOLE_LEVELS) as [keyof typeof CONSOLE_LEVELS, Level][]) {
    const print = console[method].bind(console);
    console[method] = (...args: unknown[]) => {
      const isWritten = writeLine(level, args.map(render).join(' '));
      if (!isQuiet || !isWritten || level === 'warn' || level === 'error') print(...args);
    };
  }
}

/** Returns whether the line was written. */
function writeLine(level: Level, text: string): boolean {
  const now = Date.now();
  const second = Math.floor(now / 1000);
  if (second !== clock.second) clock = { second, text: localTime(new Date(now)), file: getLogFilePath(new Date(now)) };
  const line = `[${clock.text}.${`${now % 1000}`.padStart(3, '0')}] [${level}] ${text}\n`;
  try {
    makeRoom(clock.file, Buffer.byteLength(line));
    fs.appendFileSync(clock.file, line);
    return true;
  } catch {
    // The disk is full or the directory is gone. The terminal still shows the line.
    return false;
  }
}

function makeRoom(file: string, length: number) {
  if (file !== current.path) current = { path: file, size: fs.statSync(file, { throwIfNoEntry: false })?.size ?? 0 };
  if (current.size > 0 && current.size + length > LOG_MAX_SIZE) {
    fs.renameSync(file, file.replace(/\.log$/, '.old.log'));
    current.size = 0;
  }
  current.size += length;
}

function render(value: unknown): string {
  if (typeof value === 'string') return value;
  if (!(value instanceof Error)) return inspect(value, { depth: 4, breakLength: Number.POSITIVE_INFINITY });
  // Log only message and stack. Other fields may contain a request with credentials.
  const text = value.stack ?? `${value}`;
  return value.cause instanceof Error ? `${text}\n[cause]: ${render(value.cause)}` : text;
}

function localTime(date: Date): string {
  const pad = (value: number) => `${value}`.padStart(2, '0');
  const day = `${date.getFullYear()}-${pad(date.getMonth() + 1)}-${pad(date.getDate())}`;
  return `${day} ${pad(date.getHours())}:${pad(date.getMinutes())}:${pad(date.getSeconds())}`;
}
