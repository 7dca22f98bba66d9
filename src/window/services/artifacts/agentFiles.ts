/*
 * Lists in the store the files that a session's agent wrote or linked to in its answers.
 * `findAgentFiles` gathers them from the display items without touching the disk. `addAgentFiles`
 * then drops those already listed, asks the main process which of the rest exist and dispatches
 * these.
 */
import { CoworkMessageType } from '@shared/cowork/enums';
import type { CoworkMessage, CoworkSession } from '@shared/cowork/records';
import { artifactSlice } from '@window/state/artifact';
import { store } from '@window/state/store';
import { buildDisplayItems, type DisplayItem } from '../cowork/turns';
import type { Artifact } from './artifact';
import { parseFileLinksFromMessage } from './detect/fileArtifacts';
import { parseToolArtifact } from './detect/writtenFile';
import { isIgnoredArtifactPath, toAbsoluteArtifactPath } from './paths';

/** Files that the answers link to or that tools have written. They may no longer exist. */
export function findAgentFiles(
  messages: readonly CoworkMessage[],
  sessionId: string,
  workingDirectory: string,
): Artifact[] {
  // Paths become absolute before they are filtered or compared, so `./report.md` and
  // `/w/report.md` in the folder `/w` are one place.
  return buildDisplayItems(messages)
    .flatMap(item => filesOf(item, sessionId))
    .map(artifact => ({ ...artifact, filePath: toAbsoluteArtifactPath(artifact.filePath ?? '', workingDirectory) }))
    .filter(({ filePath }) => !isIgnoredArtifactPath(filePath));
}

function filesOf(item: DisplayItem, sessionId: string): Artifact[] {
  // A tool group holds the call together with its result, so a failed write can be told from a
  // successful one.
  if (item.type === 'tool_group') {
    const written = parseToolArtifact(item.toolUse, item.toolResult, sessionId);
    return written ? [written] : [];
  }
  const { id, type, content, metadata } = item.message;
  const isAnswer = type === CoworkMessageType.Assistant && !metadata?.isThinking;
  return isAnswer ? parseFileLinksFromMessage(content, id, sessionId) : [];
}

/** Runs when a turn ends and when a session opens. Leaves out files that no longer exist. */
export async function addAgentFiles({ id: sessionId, cwd, messages }: CoworkSession): Promise<void> {
  // The message is part of the key: a file named in two messages is listed for both.
  const placeOf = ({ messageId, filePath }: Artifact) => `${messageId}:${filePath}`;
  const listed = new Set(store.getState().artifact.artifactsBySession[sessionId]?.map(placeOf));
  const found = findAgentFiles(messages, sessionId, cwd).filter(artifact => !listed.has(placeOf(artifact)));
  // Several messages may name one file, which needs only one question to the disk.
  const paths = [...new Set(found.map(({ filePath = '' }) => filePath))];
  const existing = new Set((await Promise.all(paths.map(async path => ((await isFile(path)) ? [path] : [])))).flat());
  // Goes through `found`, not the answers, so the order of the messages is kept.
  for (const artifact of found) {
    if (existing.has(artifact.filePath ?? '')) {
      store.dispatch(artifactSlice.actions.addArtifact({ sessionId, artifact }));
    }
  }
}

async function isFile(path: string): Promise<boolean> {
  // A failed call counts as no file. Otherwise one rejection would fail `Promise.all` and lose the
  // other files.
  const answer = await window.desktopBridge.dialog.statFile(path).catch(() => undefined);
  return answer?.success === true && answer.isFile;
}
