/*
 * Merges sentences into the text of a memory file and returns the new text with what was really
 * added; reading and writing the file is left to the caller.
 */
import { lineText, parseMemorySegments, segmentsToContent } from '@shared/memory/segments';

export const LEARNT_SECTION = 'Learnt from notes';

/**
 * Line breaks go first, so that `Drinks tea\n# every day` becomes one entry and no heading.
 */
const oneLine = (sentence: string) => lineText(sentence.replace(/\s+/g, ' ').trim()).replace(/^#+\s*/, '');

/** Adds entries at the end of their section, unless the file already contains them. */
export function addLastingEntries(content: string, sentences: readonly string[]): { content: string; added: string[] } {
  const { segments } = parseMemorySegments(content);
  const present = new Set(segments.flatMap(({ entry }) => entry?.text ?? []));
  const added = [...new Set(sentences.map(oneLine))].filter(sentence => sentence && !present.has(sentence));
  if (!added.length) return { content, added };
  const lines = added.map(sentence => `- ${sentence}`);

  // Inserting after the section's last entry keeps new lines ahead of the next heading.
  const last = segments.findLastIndex(({ entry }) => entry?.section === LEARNT_SECTION);
  if (last >= 0) {
    const grown = segments.toSpliced(last + 1, 0, { kind: 'verbatim', lines });
    return { content: segmentsToContent(grown), added };
  }
  const own = content.trimEnd();
  return { content: `${own && `${own}\n\n`}## ${LEARNT_SECTION}\n\n${lines.join('\n')}\n`, added };
}
