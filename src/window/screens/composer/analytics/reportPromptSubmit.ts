/*
 * Takes a snapshot of the draft and the store when a prompt is submitted, and hands back a
 * function that sends it as one event. What changes in the store between the two steps therefore
 * doesn't alter the report. The draft key decides whether the prompt counts as a new task or as
 * part of a conversation.
 */
import { AgentId } from '@shared/agents/constants';
import { bucketBy, reportAnalytics } from '@window/services/analytics';
import { resolveHomeFolder } from '@window/services/homeFolders';
import { CoworkCollaborationMode, HOME_DRAFT_KEY } from '@window/state/cowork';
import { store } from '@window/state/store';
import type { Draft } from '../draft/draft';
import type { SubmitMethod } from '../submit/preparePayload';
import {
  countLines,
  getAttachmentAnalyticsParams,
  getKitAnalyticsParams,
  getPromptTextAnalyticsParams,
  getSkillAnalyticsParams,
} from './promptFields';

const PromptAnalyticsSurface = { Home: 'home', Conversation: 'conversation' } as const;
const PromptAnalyticsConversationState = { NewTask: 'new_task', ContinueSession: 'continue_session' } as const;

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;
const bucketCount = bucketBy(0, 2, 10, 50, 200, 1000);
/**
 * A session 90 minutes old has an age of 5,400,000 ms, which lies between the limits of one hour
 * and one day.
 */
const bucketAgeMs = bucketBy(0, HOUR_MS, DAY_MS, 7 * DAY_MS, 30 * DAY_MS);

/** Describes a prompt before it is sent, and returns what reports it once it was accepted. */
export function preparePromptReport(draftKey: string, draft: Draft, submitMethod: SubmitMethod): () => void {
  const { cowork, agent, skill, kit } = store.getState();
  const isNew = draftKey === HOME_DRAFT_KEY;
  // The open session counts only if the draft belongs to it. Otherwise this stays undefined, the
  // message count and age are left undefined too, and the agent is the currently selected one.
  const session = !isNew && cowork.currentSession?.id === draftKey ? cowork.currentSession : undefined;
  const agentId = session?.agentId || agent.currentAgentId;
  const current = agent.agents.find(({ id }) => id === agentId);
  const text = draft.text.trim();
  const { Home, Conversation } = PromptAnalyticsSurface;
  const { NewTask, ContinueSession } = PromptAnalyticsConversationState;
  // Everything is worked out now, the session age included, so the time the send takes doesn't add
  // to it. The text is already trimmed, so promptLength and its bucket describe the same string.
  const fields = {
    surface: isNew ? Home : Conversation,
    conversationState: isNew ? NewTask : ContinueSession,
    submitMethod,
    promptLength: text.length,
    promptLineCount: countLines(text),
    hasPrompt: text !== '',
    isPlanMode: draft.mode === CoworkCollaborationMode.Plan,
    hasWorkingDirectory: !!(session ? session.cwd : resolveHomeFolder()),
    agentId,
    isMainAgent: agentId === AgentId.Main,
    agentSource: current?.source,
    agentSkillCount: current?.skillIds.length,
    hasSession: !isNew,
    sessionMessageCountBucket: session && bucketCount(session.totalMessages),
    sessionAgeBucket: session && bucketAgeMs(Date.now() - session.createdAt),
    ...getPromptTextAnalyticsParams(text),
    ...getAttachmentAnalyticsParams(draft.attachments),
    ...getSkillAnalyticsParams(cowork.draftSkillIds[draftKey] ?? [], skill.skills),
    ...getKitAnalyticsParams(cowork.draftKitIds[draftKey] ?? [], kit.marketplaceKits, kit.installedKits),
  };
  // The result of the report is discarded, so the caller has nothing to wait for. Each call sends
  // another event.
  return () => void reportAnalytics({ action: 'vudizizad_prompt_submit', ...fields });
}
