import type { CoworkSession } from '@shared/cowork/records';
import type { Artifact } from '@window/services/artifacts';
import { isInBrowser } from '@window/services/capabilities';
import { reachesEnd } from '@window/services/cowork/sessions/messageWindow';
import { buildConversationTurns, buildDisplayItems, getTurnMessageIds } from '@window/services/cowork/turns';
import { artifactSlice } from '@window/state/artifact';
import { store, useAppSelector } from '@window/state/store';
import { useEffect, useRef, useState } from 'react';
import { openHtmlFileInBrowser, openLocalServiceInBrowser } from '../browser/open';
import { NO_ARTIFACTS } from '../noArtifacts';
import { ArtifactAutoPreviewOpenTarget, getAutoPreviewOpenTarget, selectAutoPreviewArtifact } from './autoPreview';

/** The files of a turn are found one after the other. */
const AUTO_PREVIEW_ARTIFACT_SETTLE_MS = 400;

interface FinishedTurn {
  id: string;
  messageIds: ReadonlySet<string>;
}

/** Turns whose results had their chance, so that none of them opens twice. */
const handledTurnIds = new Set<string>();

/** Opens the best result of a turn that has just ended before the user's eyes, unless the panel is in use. */
export function useAutoPreview(session: CoworkSession, isStreaming: boolean, hasRoom: boolean): void {
  const { id: sessionId, cwd } = session;
  const isPanelOpen = useAppSelector(({ artifact }) => artifact.panelOpenBySession[sessionId] === true);
  const artifacts = useAppSelector(({ artifact }) => artifact.artifactsBySession[sessionId]) ?? NO_ARTIFACTS;
  const turn = useFinishedTurn(session, isStreaming);

  useEffect(() => {
    if (!turn || handledTurnIds.has(turn.id)) return;
    if (isPanelOpen || !hasRoom) {
      handledTurnIds.add(turn.id);
      return;
    }
    const ofTurn = artifacts.filter(artifact => isPreviewable(artifact) && turn.messageIds.has(artifact.messageId));
    const choice = selectAutoPreviewArtifact(ofTurn, { defaultProjectDirectory: cwd });
    if (!choice) return;
    const timer = setTimeout(() => {
      handledTurnIds.add(turn.id);
      OPENERS[getAutoPreviewOpenTarget(choice)!]?.(choice);
    }, AUTO_PREVIEW_ARTIFACT_SETTLE_MS);
    return () => clearTimeout(timer);
  }, [turn, isPanelOpen, hasRoom, artifacts, cwd]);
}

const openTab = ({ sessionId, id: artifactId }: Artifact) =>
  store.dispatch(artifactSlice.actions.openArtifactPreviewTab({ sessionId, artifactId }));

const OPENERS: Partial<Record<ArtifactAutoPreviewOpenTarget, (artifact: Artifact) => void>> = {
  [ArtifactAutoPreviewOpenTarget.LocalServiceBrowser]: openLocalServiceInBrowser,
  [ArtifactAutoPreviewOpenTarget.HtmlBrowser]: artifact =>
    isInBrowser() ? openTab(artifact) : openHtmlFileInBrowser(artifact.sessionId, artifact.filePath!),
  [ArtifactAutoPreviewOpenTarget.PreviewTab]: openTab,
};

function isPreviewable(artifact: Artifact): boolean {
  const target = getAutoPreviewOpenTarget(artifact);
  // The user's own browser has no tab within the page, and would open one beside it.
  if (target === ArtifactAutoPreviewOpenTarget.LocalServiceBrowser && isInBrowser()) return false;
  return !!target && target in OPENERS;
}

/** The newest turn, once it has ended while its session was on screen. */
function useFinishedTurn(session: CoworkSession, isStreaming: boolean): FinishedTurn | undefined {
  const [finished, setFinished] = useState<FinishedTurn>();
  const previous = useRef({ isStreaming, totalMessages: session.totalMessages });
  const latest = useRef(session);
  latest.current = session;
  const { totalMessages } = session;
  const isAtEnd = reachesEnd(session);

  useEffect(() => {
    const { isStreaming: wasStreaming, totalMessages: countBefore } = previous.current;
    previous.current = { isStreaming, totalMessages };
    const hasEnded = wasStreaming && !isStreaming;
    const wasAppended = !isStreaming && totalMessages > countBefore;
    if (!isAtEnd || !(hasEnded || wasAppended)) return;
    const turn = buildConversationTurns(buildDisplayItems(latest.current.messages)).at(-1);
    if (!turn?.assistantItems.length) return;
    const messageIds = getTurnMessageIds(turn);
    // A turn without a question shares its id with those of other sessions.
    setFinished({ id: [...messageIds][0]!, messageIds });
  }, [isStreaming, totalMessages, isAtEnd]);
  return finished;
}
