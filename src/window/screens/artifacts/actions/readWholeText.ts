import { describeReadFailure } from '../previews/frame/failures';
import { readFile } from '../previews/frame/readFile';

/** A text file to its end, where previews read only the beginning. */
export async function readWholeText(filePath: string): Promise<string> {
  const answer = await window.desktopBridge.dialog.readTextFile(filePath);
  if (!answer?.success) throw new Error(describeReadFailure(answer?.error));
  return answer.truncated ? new TextDecoder().decode(await readFile(filePath)) : answer.content;
}
