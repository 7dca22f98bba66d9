import type { CoworkStore } from '@main/cowork';
import { ContinuityCapsuleSource } from '@shared/cowork/enums';
import type { CoworkMessage } from '@shared/cowork/records';
import { buildCoworkContinuityCapsule } from './capsule/capsule';
import { formatCoworkContinuityCapsuleBridge, formatCoworkMiniContinuityCapsuleBridge } from './capsule/capsuleBridge';
import { buildCoworkTopKEvidenceBridgeResult } from './evidence';
import { buildCoworkWorkspaceRehydrationBridge } from './workspaceBridge';

/** A section of the outbound prompt that is sent once. It counts as sent only when the message has arrived. */
export interface PromptBridge {
  /** Empty if nothing is due. */
  text: string;
  /** Called when the gateway has acknowledged the message. */
  delivered(): void;
}

/** Keeps what the agent needs to know of its work after a compaction. */
export interface ContinuityContext {
  refreshContinuityCapsule(
    sessionId: string,
    source: ContinuityCapsuleSource,
    options?: { sourceMessageId?: string; compactedAt?: number },
  ): void;
  buildContinuityCapsuleBridge(sessionId: string): PromptBridge;
  buildWorkspaceRehydrationBridge(sessionId: string): Promise<PromptBridge>;
  /** Returns what was said before the latest compaction about the present request. Looked up for every message. */
  buildTopKEvidenceBridge(sessionId: string, prompt: string): string;
  forgetSession(sessionId: string): void;
}

const NOTHING_DUE: PromptBridge = { text: '', delivered() {} };

type ContinuityStore = Pick<
  CoworkStore,
  'getSession' | 'getLatestTexts' | 'getLatestBeginnings' | 'getContinuityCapsule' | 'upsertContinuityCapsule'
>;

const SEARCHED_MESSAGES = 300;
const USER_MESSAGES = 10;

export function createContinuityContext(store: ContinuityStore): ContinuityContext {
  // The compaction after which each session got the full section. It is sent once more after a restart.
  const continuityFullBridgeCompactedAtBySession = new Map<string, number>();
  const workspaceRehydrationBridgeCompactedAtBySession = new Map<string, number>();
  // What stands before a compaction no longer changes, so it is read once. Only the session asked last is kept.
  let searched: { sessionId: string; compactedAt: number; messages: CoworkMessage[] } | undefined;

  return {
    refreshContinuityCapsule(sessionId, source, options = {}) {
      try {
        refresh(store, sessionId, source, options);
      } catch (error) {
        console.warn(`[CoworkContinuityCapsule] failed to refresh capsule for session ${sessionId}:`, error);
      }
    },

    buildContinuityCapsuleBridge(sessionId) {
      try {
        const capsule = store.getContinuityCapsule(sessionId);
        const compactedAt = capsule?.lastCompactedAt;
        if (!capsule || !compactedAt) return NOTHING_DUE;
        const isFull = continuityFullBridgeCompactedAtBySession.get(sessionId) !== compactedAt;
        const text = isFull
          ? formatCoworkContinuityCapsuleBridge(capsule)
          : formatCoworkMiniContinuityCapsuleBridge(capsule);
        if (!text.trim()) return NOTHING_DUE;
        console.debug(
          `[CoworkContinuityCapsule] injected capsule bridge for session ${sessionId}. Mode ${isFull ? 'full' : 'mini'}. Revision ${capsule.revision}. Bridge length ${text.length}.`,
        );
        return { text, delivered: () => continuityFullBridgeCompactedAtBySession.set(sessionId, compactedAt) };
      } catch (error) {
        console.warn(
          `[CoworkContinuityCapsule] failed to build capsule bridge for session ${sessionId}; continuing without it.`,
          error,
        );
        return NOTHING_DUE;
      }
    },

    async buildWorkspaceRehydrationBridge(sessionId) {
      try {
        const capsule = store.getContinuityCapsule(sessionId);
        const compactedAt = capsule?.lastCompactedAt;
        if (!compactedAt || workspaceRehydrationBridgeCompactedAtBySession.get(sessionId) === compactedAt) {
          return NOTHING_DUE;
        }
        const cwd = store.getSession(sessionId, 0)?.cwd;
        const text = await buildCoworkWorkspaceRehydrationBridge({ sessionId, cwd, capsule });
        if (text) {
          console.debug(
            `[CoworkWorkspaceRehydration] injected workspace bridge for session ${sessionId}. Bridge length ${text.length}.`,
          );
        }
        // Also set if the section was empty, so that it is not built again for the same compaction.
        return { text, delivered: () => workspaceRehydrationBridgeCompactedAtBySession.set(sessionId, compactedAt) };
      } catch (error) {
        console.warn(
          `[CoworkWorkspaceRehydration] failed to build workspace bridge for session ${sessionId}; continuing without it.`,
          error,
        );
        return NOTHING_DUE;
      }
    },

    buildTopKEvidenceBridge(sessionId, prompt) {
      try {
        const capsule = store.getContinuityCapsule(sessionId);
        const compactedAt = capsule?.lastCompactedAt;
        if (!compactedAt) return '';
        if (searched?.sessionId !== sessionId || searched.compactedAt !== compactedAt) {
          searched = { sessionId, compactedAt, messages: store.getLatestBeginnings(sessionId, SEARCHED_MESSAGES) };
        }
        const found = buildCoworkTopKEvidenceBridgeResult({ messages: searched.messages, prompt, capsule });
        if (found.bridge) {
          console.debug(
            `[CoworkTopKEvidence] injected retrieved evidence bridge for session ${sessionId}. Candidates ${found.candidateCount}. Matched ${found.matchedCount}. Injected ${found.injectedCount}. Bridge length ${found.bridge.length}.`,
          );
        }
        return found.bridge;
      } catch (error) {
        console.warn(
          `[CoworkTopKEvidence] failed to build evidence bridge for session ${sessionId}; continuing without it.`,
          error,
        );
        return '';
      }
    },

    forgetSession(sessionId) {
      if (searched?.sessionId === sessionId) searched = undefined;
      continuityFullBridgeCompactedAtBySession.delete(sessionId);
      workspaceRehydrationBridgeCompactedAtBySession.delete(sessionId);
    },
  };
}

function refresh(
  store: ContinuityStore,
  sessionId: string,
  source: ContinuityCapsuleSource,
  options: { sourceMessageId?: string; compactedAt?: number },
): void {
  const session = store.getSession(sessionId);
  if (!session) {
    console.debug(`[CoworkContinuityCapsule] skipped refresh because session ${sessionId} was not found.`);
    return;
  }
  const previous = store.getContinuityCapsule(sessionId);
  const messages = withUserMessages(session.messages, store.getLatestTexts(sessionId, ['user'], USER_MESSAGES));
  const capsule = buildCoworkContinuityCapsule({ sessionId, messages, previous, source, ...options });
  store.upsertContinuityCapsule(sessionId, capsule);

  const isCompaction =
    source === ContinuityCapsuleSource.PreCompaction || source === ContinuityCapsuleSource.PostCompaction;
  console[isCompaction ? 'info' : 'debug'](
    `[CoworkContinuityCapsule] refreshed capsule for session ${sessionId}. Source ${source}. Revision ${capsule.revision}. Touched files ${capsule.touchedFiles.length}. Next steps ${capsule.nextSteps.length}.`,
  );
}

/** After a turn with many tool calls, the latest page no longer has the request that they serve. */
function withUserMessages(page: CoworkMessage[], ofUser: CoworkMessage[]): CoworkMessage[] {
  const known = new Set(page.map(({ id }) => id));
  return [...ofUser.filter(({ id }) => !known.has(id)), ...page];
}
