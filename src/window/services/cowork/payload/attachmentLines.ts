import { getFileName } from '@window/services/artifacts/fileKinds';
import type { CoworkDraftAttachment } from '@window/state/cowork';
import { texts } from '@window/texts';

// A message keeps the language in which it was sent.
const FOLDER_LABELS: readonly string[] = texts.inputFolderLabel;
const LINE = new RegExp(`^(${[...texts.inputFileLabel, ...FOLDER_LABELS].join('|')}): (.+)$`);

/** A sent prompt in the user's own words, and the files that stand below them. */
export function splitAttachmentLines(prompt: string): { text: string; attachments: CoworkDraftAttachment[] } {
  const lines = prompt.split('\n');
  const firstOfBlock = lines.findLastIndex(line => !LINE.test(line)) + 1;
  const isBelowText = firstOfBlock > 0;
  if (firstOfBlock === lines.length || (isBelowText && lines[firstOfBlock - 1] !== '')) {
    return { text: prompt, attachments: [] };
  }
  return {
    text: lines.slice(0, Math.max(0, firstOfBlock - 1)).join('\n'),
    attachments: lines.slice(firstOfBlock).map(line => {
      const [, label = '', path = ''] = LINE.exec(line)!;
      return { path, name: getFileName(path), ...(FOLDER_LABELS.includes(label) && { isDirectory: true }) };
    }),
  };
}
