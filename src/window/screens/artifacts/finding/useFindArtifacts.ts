import { CoworkMessageType } from '@shared/cowork/enums';
import type { CoworkSession } from '@shared/cowork/records';
import {
  type Artifact,
  ArtifactTypeValue,
  collectSessionArtifacts,
  loadDetectedFileArtifact,
  parseMediaTokensFromText,
} from '@window/services/artifacts';
import { reachesEnd } from '@window/services/cowork/sessions/messageWindow';
import { artifactSlice } from '@window/state/artifact';
import { store } from '@window/state/store';
import { useEffect, useRef } from 'react';

/** Lists what the agent makes in a session: after each turn all of it, during a turn what its tools hand over. */
export function useFindArtifacts(session: CoworkSession, isStreaming: boolean): void {
  const { id: sessionId, cwd, messages, messagesOffset } = session;
  const latestSession = useRef(session);
  latestSession.current = session;
  /** Files that were looked for. Those that aren't there stay missing while the session is open. */
  const knownIds = useRef(new Set<string>());

  const loadedEnd = reachesEnd(session) ? undefined : messagesOffset + messages.length;
  // biome-ignore lint/correctness/useExhaustiveDependencies: other loaded messages have results too
  useEffect(() => {
    if (isStreaming) return;
    try {
      addFound(collectSessionArtifacts(latestSession.current.messages, sessionId, cwd), cwd, knownIds.current);
    } catch (error) {
      console.error('[ArtifactDetection] failed:', error);
    }
  }, [sessionId, cwd, isStreaming, messagesOffset, loadedEnd]);

  useEffect(() => {
    if (!isStreaming) return;
    try {
      addFound(findHandedOver(messages, sessionId), cwd, knownIds.current);
    } catch (error) {
      console.error('[ArtifactDetection:midTurn] failed:', error);
    }
  }, [messages, isStreaming, sessionId, cwd]);
}

/** The files that the tools of the running turn have marked for the user. */
function findHandedOver(messages: CoworkSession['messages'], sessionId: string): Artifact[] {
  const start = messages.findLastIndex(({ type }) => type === CoworkMessageType.User);
  return messages
    .slice(start + 1)
    .filter(({ type, metadata }) => type === CoworkMessageType.ToolResult && metadata?.isFinal)
    .flatMap(({ content, id }) => parseMediaTokensFromText(content, id, sessionId));
}

async function addFound(found: readonly Artifact[], cwd: string, knownIds: Set<string>): Promise<void> {
  const add = (artifact: Artifact) =>
    store.dispatch(
      artifactSlice.actions.addArtifact({ sessionId: artifact.sessionId, artifact, defaultProjectDirectory: cwd }),
    );
  for (const artifact of found) if (artifact.type === ArtifactTypeValue.LocalService) add(artifact);
  const isNew = ({ id, type }: Artifact) => type !== ArtifactTypeValue.LocalService && !knownIds.has(id);
  const unknown = found.filter(isNew);
  for (const { id } of unknown) knownIds.add(id);
  const loaded = await Promise.all(
    unknown.map(artifact => (artifact.filePath ? loadDetectedFileArtifact(artifact, cwd) : artifact)),
  );
  for (const artifact of loaded) if (artifact) add(artifact);
}
