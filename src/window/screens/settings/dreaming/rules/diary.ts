import { DIARY_END, DIARY_START } from '@shared/memory/dreaming';
import { i18nService } from '@window/services/i18n';

export interface DreamDiaryEntry {
  /** Empty if the entry has none. */
  date: string;
  body: string;
}

const SECTION_TITLES = ['What Happened', 'Reflections', 'Candidates', 'Possible Lasting Updates'];
const MEMORY_REFERENCE = /\s*\[memory\/[^\]]+\]/g;
const LIST_MARKER = /^(?:\d+\.\s+|-\s+(?:\[[^\]]*\]\s+)?(?:[a-z_]+:\s+)?)/i;
const VERDICT = /^(?:likely_durable|likely_situational|unclear):\s*/i;

/** Reads the diary between its marks; without them the whole text is taken. The oldest entry comes first. */
export function parseDiaryEntries(text: string): DreamDiaryEntry[] {
  const [start, end] = [text.indexOf(DIARY_START), text.indexOf(DIARY_END)];
  const diary = start >= 0 && end > start ? text.slice(start + DIARY_START.length, end) : text;
  return diary.split('\n---\n').flatMap(block => parseEntry(block) ?? []);
}

function parseEntry(block: string): DreamDiaryEntry | undefined {
  let date = '';
  const body: string[] = [];
  for (const line of block.split('\n').map(line => line.trim())) {
    const isDate = !date && line.length > 2 && line.startsWith('*') && line.endsWith('*');
    if (isDate) date = line.slice(1, -1);
    else if (line && !line.startsWith('#') && !line.startsWith('<!--')) body.push(line);
  }
  return body.length > 0 ? { date, body: body.join('\n') } : undefined;
}

/** Returns an entry's paragraphs without the marks that only the runtime needs. */
export const flattenDiaryBody = (body: string): string[] =>
  body
    .split('\n')
    .map(line => line.trim())
    .filter(line => !SECTION_TITLES.includes(line))
    .map(line => line.replace(MEMORY_REFERENCE, '').replace(LIST_MARKER, '').replace(VERDICT, '').trim())
    .filter(Boolean);

/** Returns the text itself if it is no date. */
export function formatDiaryChipLabel(date: string): string {
  // Without a time, the date would count as one in Greenwich.
  const time = /^\d{4}-\d\d-\d\d$/.test(date) ? new Date(`${date}T00:00`) : new Date(date);
  if (Number.isNaN(time.getTime())) return date || '—';
  return new Intl.DateTimeFormat(i18nService.getLanguage(), { month: 'short', day: 'numeric' }).format(time);
}
