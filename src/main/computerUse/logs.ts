import fs from 'node:fs';
import path from 'node:path';

export const LOG_RETENTION_DAYS = 7;
const DAY_MS = 24 * 60 * 60_000;
const NAME = /^computer-use-(js|helper)-\d{4}-\d{2}-\d{2}\.log$/;

const getComputerUseLogDir = ({ userData }: { userData: string }) => path.join(userData, 'computer-use', 'logs');

export function ensureComputerUseLogDir(place: { userData: string }): string {
  const directory = getComputerUseLogDir(place);
  fs.mkdirSync(directory, { recursive: true });
  return directory;
}

/** Returns the logs of the last days, for the export. */
export function getRecentComputerUseLogEntries(place: { userData: string }, now = Date.now()) {
  const directory = getComputerUseLogDir(place);
  if (!fs.existsSync(directory)) return [];
  return fs
    .readdirSync(directory)
    .filter(name => NAME.test(name))
    .map(name => ({ archiveName: name, filePath: path.join(directory, name) }))
    .filter(({ filePath }) => {
      const written = fs.statSync(filePath, { throwIfNoEntry: false })?.mtimeMs;
      return written !== undefined && written >= now - LOG_RETENTION_DAYS * DAY_MS;
    })
    .sort((a, b) => a.archiveName.localeCompare(b.archiveName));
}
