import fs from 'node:fs';
import path from 'node:path';
import { formatLocalTimestamp } from '@main/ground/localTime';

const MAX_LOG_SIZE = 5 * 1024 * 1024;

/** A separate log about the environment of the agent's tools. */
export class CoworkLog {
  private file: string | null = null;

  constructor(private readonly userData: string) {}

  getCoworkLogPath(): string {
    if (this.file) return this.file;
    const directory = path.join(this.userData, 'logs');
    fs.mkdirSync(directory, { recursive: true });
    this.file = path.join(directory, 'cowork.log');
    return this.file;
  }

  /** Never throws. Lines that can't be written are lost. */
  coworkLog(level: 'INFO' | 'WARN', tag: string, message: string): void {
    try {
      const file = this.getCoworkLogPath();
      rotate(file);
      fs.appendFileSync(file, `[${formatLocalTimestamp()}] [${level}] [${tag}] ${message}\n`);
    } catch {
      // Ignored: a problem with this log must not cause others.
    }
  }
}

function rotate(file: string): void {
  try {
    const size = fs.statSync(file, { throwIfNoEntry: false })?.size ?? 0;
    if (size > MAX_LOG_SIZE) fs.renameSync(file, `${file}.old`);
  } catch {
    // Keep using the large file. The next line tries again.
  }
}
