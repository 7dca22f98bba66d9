import Papa from 'papaparse';
import { getExtension } from '../frame/filePaths';

const LINES_TO_LOOK_AT = 5;

/** Whether a text can be read as a table: its first lines have the same number of fields. */
export function detectCsv(content: string, fileName = ''): boolean {
  if (getExtension(fileName) === '.csv') return true;
  const [first = '', ...others] = content.split('\n', LINES_TO_LOOK_AT);
  const count = countFields(first);
  return others.length > 0 && count > 1 && others.every(line => !line.trim() || countFields(line) === count);
}

const countFields = (line: string) => line.split(',').length;

export const parseCsv = (content: string): string[][] =>
  Papa.parse<string[]>(content, { delimiter: ',', skipEmptyLines: true }).data;
