import { current, isDraft, original } from '@reduxjs/toolkit';

/**
 * The list behind a draft, to look something up in. Walking the draft itself would wrap every entry, and that at
 * each streamed word. Changes made since the action began are missing; `upToDateList` has them, for more work.
 */
export function plainList<Entry>(list: Entry[]): readonly Entry[] {
  return isDraft(list) ? (original<unknown>(list) as Entry[]) : list;
}

export function upToDateList<Entry>(list: Entry[]): readonly Entry[] {
  return isDraft(list) ? (current<unknown>(list) as Entry[]) : list;
}
