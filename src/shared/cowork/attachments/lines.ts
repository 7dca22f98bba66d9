/** How a prompt names the files listed below its text. A sent prompt keeps its language, so both are recognised. */
export const ATTACHMENT_LABELS = {
  file: ['输入文件', 'Input file'],
  folder: ['输入文件夹', 'Input folder'],
} as const;

const FOLDER_LABELS: readonly string[] = ATTACHMENT_LABELS.folder;
const LINE = new RegExp(`^(${[...ATTACHMENT_LABELS.file, ...FOLDER_LABELS].join('|')}): (.+)$`);

interface AttachmentLine {
  path: string;
  isDirectory: boolean;
}

/** Separates the user's text from the files listed below it. */
export function splitAttachmentLines(prompt: string): { text: string; attachments: AttachmentLine[] } {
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
      return { path, isDirectory: FOLDER_LABELS.includes(label) };
    }),
  };
}
