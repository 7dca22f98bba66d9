import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { findFirstExisting } from '@main/ground/files';
import { formatLocalDate, formatLocalTimestamp } from '@main/ground/localTime';

const GATEWAY_LOG_RETENTION_DAYS = 3;
const LEGACY_GATEWAY_LOG_FILE_NAME = 'gateway.log';
const DAILY_LOG_NAME = /^gateway-\d{4}-\d{2}-\d{2}\.log$/;

export interface LogEntry {
  archiveName: string;
  filePath: string;
}

export const formatGatewayLogDateKey = (date = new Date()) => formatLocalDate(date);

export const getGatewayLogPath = (logsDir: string, date = new Date()) =>
  path.join(logsDir, `gateway-${formatGatewayLogDateKey(date)}.log`);

const cutOff = (now: Date) => now.getTime() - GATEWAY_LOG_RETENTION_DAYS * 24 * 60 * 60 * 1000;

/** Sorted by the last change, whatever the date in the name. */
function listDailyLogs(logsDir: string): { name: string; file: string; changedAt: number }[] {
  if (!fs.existsSync(logsDir)) return [];
  return fs
    .readdirSync(logsDir)
    .filter(name => DAILY_LOG_NAME.test(name))
    .flatMap(name => {
      const file = path.join(logsDir, name);
      const stat = fs.statSync(file, { throwIfNoEntry: false });
      return stat ? [{ name, file, changedAt: stat.mtimeMs }] : [];
    });
}

export function getRecentGatewayLogEntries(logsDir: string, now = new Date()): LogEntry[] {
  return listDailyLogs(logsDir)
    .filter(log => log.changedAt >= cutOff(now))
    .map(log => ({ archiveName: log.name, filePath: log.file }))
    .sort((a, b) => (a.archiveName < b.archiveName ? -1 : 1));
}

export function pruneGatewayLogs(logsDir: string, now = new Date()): void {
  const expired = listDailyLogs(logsDir).filter(log => log.changedAt < cutOff(now));
  for (const file of [path.join(logsDir, LEGACY_GATEWAY_LOG_FILE_NAME), ...expired.map(log => log.file)]) {
    try {
      fs.rmSync(file, { force: true });
    } catch {
      // The file is in use. It will be deleted another day.
    }
  }
}

const UTC_TIMESTAMP = /\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}(?:\.\d+)?Z/g;

/** Converts the runtime's UTC times to local time, like in the main log. */
export function rewriteUtcTimestamps(text: string): string {
  return text.replace(UTC_TIMESTAMP, stamp => {
    const date = new Date(stamp);
    return Number.isNaN(date.getTime()) ? stamp : formatLocalTimestamp(date);
  });
}

/** Returns the directory of the runtime's own logs, if it has one. */
export function findOpenClawDailyLogDir(runtimeRoot: string | null): string | null {
  if (process.platform === 'win32') {
    const besideRuntime = runtimeRoot ? [path.join(path.parse(runtimeRoot).root, 'tmp', 'openclaw')] : [];
    return findFirstExisting([...besideRuntime, path.join(os.tmpdir(), 'openclaw')]) ?? null;
  }
  return findFirstExisting(['/tmp/openclaw', path.join(os.tmpdir(), `openclaw-${process.getuid?.()}`)]) ?? null;
}

/** Writes the gateway's output to one file per day. Uses a single stream to keep the order. */
export class GatewayLog {
  private prunedOn: string | null = null;
  private open: { file: string; stream: fs.WriteStream } | null = null;

  constructor(private readonly logsDir: string) {
    this.pruneIfNeeded();
  }

  write(source: 'stdout' | 'stderr', chunk: string, now = new Date()): void {
    this.pruneIfNeeded(now);
    const lineEnd = chunk.endsWith('\n') ? '' : '\n';
    this.streamFor(getGatewayLogPath(this.logsDir, now)).write(`[${now.toISOString()}] [${source}] ${chunk}${lineEnd}`);
  }

  pruneIfNeeded(now = new Date()): void {
    const today = formatGatewayLogDateKey(now);
    if (today === this.prunedOn) return;
    this.prunedOn = today;
    pruneGatewayLogs(this.logsDir, now);
  }

  close(): void {
    this.open?.stream.end();
    this.open = null;
  }

  private streamFor(file: string): fs.WriteStream {
    if (this.open?.file === file) return this.open.stream;
    this.close();
    const stream = fs.createWriteStream(file, { flags: 'a' });
    // Ignore errors: a full disk must not stop the gateway.
    stream.on('error', () => {});
    this.open = { file, stream };
    return stream;
  }
}
