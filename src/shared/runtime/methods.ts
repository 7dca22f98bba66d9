/*
 * Ties every request of the gateway to the shape of its parameters and its answer, so that caller
 * and handler are checked against the same entry. The map is keyed by method name, and the helper
 * types at the end pick one side of an entry by that name. Its records come from the cron,
 * session, transcript and memory modules, so a change there also changes what a request carries.
 * Apart from one string constant these are types, which do not exist at run time.
 */
import type { CoworkGoal } from '../cowork/records';
import type { DreamDiary, DreamingStatus } from '../memory/dreaming';
import type { CronJob, CronJobInput, CronJobPatch, CronListParams, CronRunLogEntry, CronRunsParams } from './cron';
import type { OpenClawApprovalDecision } from './events';
import type { OpenClawGoalAction, SessionRow, SessionSettings } from './sessions';
import type { CompactionCheckpoint, TranscriptMessage } from './transcript';

/**
 * Accepts `{}` and rejects any object with a known property. The type `{}` would be too loose
 * here, since it accepts almost every value.
 */
type Nothing = Record<string, never>;

/**
 * Base64 turns 3 bytes into 4 characters, so the 240 MiB limit for `chat.send` leaves room for
 * about 180 MiB of files.
 */
export interface ChatAttachment {
  name: string;
  mimeType: string;
  /** Base64. */
  data: string;
}

export interface ChatSendParams {
  sessionKey: string;
  message: string;
  /** Becomes the run's id: a key sent twice is one run, and a stop can name it before the answer is there. */
  idempotencyKey: string;
  deliver: boolean;
  cwd?: string;
  attachments?: ChatAttachment[];
  skillIds?: string[];
  readOnly?: boolean;
}

export interface SessionsListParams {
  limit?: number;
  activeMinutes?: number;
  search?: string;
  includeGlobal?: boolean;
  includeUnknown?: boolean;
}

export interface SkillStatusEntry {
  skillKey: string;
  baseDir: string;
  source: string;
  bundled: boolean;
  name: string;
  description: string;
  /**
   * The inverse of `enabled` in `skills.update`, which finds the skill by `skillKey` and not by
   * `name`. To turn off an entry with `disabled: false`, send `enabled: false`.
   */
  disabled: boolean;
}

/** An MCP server whose tools no agent gets. */
export interface McpServerFailure {
  /** Its key in the configuration. */
  key: string;
  /** At most 500 characters, without secrets. */
  error: string;
  /** The same in Chinese. */
  errorZh: string;
}

/**
 * Keeps its literal type, so it can be used as a key of `GatewayMethods`. The text must stay equal
 * to the key there.
 */
export const SessionsSubscribe = 'sessions.subscribe';

/** All requests of the gateway with their parameters and answers. */
export interface GatewayMethods {
  'config.get': { params: Nothing; answer: { hash: string } };
  'config.set': { params: { raw: string; baseHash?: string }; answer: { hash: string } };
  'chat.send': { params: ChatSendParams; answer: { runId: string } };
  'chat.abort': {
    /**
     * Without `runId` the request names just the session, and `runIds` in the answer can hold
     * several runs.
     */
    params: { sessionKey: string; runId?: string };
    answer: { aborted: boolean; runIds: string[] };
  };
  'chat.history': { params: { sessionKey: string; limit: number }; answer: { messages: TranscriptMessage[] } };
  'sessions.subscribe': { params: Nothing; answer: { subscribed: true } };
  'sessions.list': { params: SessionsListParams; answer: { sessions: SessionRow[] } };
  'sessions.patch': {
    /**
     * An absent setting differs from a null one: `{ key, model: null }` resets the model and does
     * not mention the thinking level.
     */
    params: { key: string } & SessionSettings;
    answer: { entry: SessionRow; resolved: { model?: string; modelProvider?: string } };
  };
  'sessions.queueSteer': {
    params: { key: string; message: string; idempotencyKey: string };
    /**
     * `reason` can be read only after `queued` is found to be false. It is a plain string, so the
     * compiler does not check that all values of `SteerRejectReason` are handled.
     */
    answer: { queued: true } | { queued: false; reason: string; errorMessage?: string };
  };
  'sessions.goal': {
    /**
     * `text` is required for all actions, so `pause` or `status` must also pass a string.
     */
    params: { key: string; action: OpenClawGoalAction; text: string };
    /**
     * A missing goal is an absent field here, but null in `SessionRow`.
     */
    answer: { goal?: CoworkGoal };
  };
  'sessions.compact': { params: { key: string }; answer: { compacted: boolean; reason?: string } };
  'sessions.compaction.list': { params: { key: string }; answer: { checkpoints: CompactionCheckpoint[] } };
  'sessions.compaction.get': { params: { key: string; checkpointId: string }; answer: CompactionCheckpoint };
  'sessions.delete': { params: { key: string; deleteTranscript?: boolean }; answer: { deleted: boolean } };
  'exec.approval.resolve': {
    params: { id: string; decision: OpenClawApprovalDecision };
    answer: { resolved: boolean };
  };
  'plugin.approval.resolve': {
    params: { id: string; decision: OpenClawApprovalDecision };
    answer: { resolved: boolean };
  };
  /** Newest first. One-time jobs that are done come last. */
  'cron.list': { params: CronListParams; answer: { jobs: CronJob[] } };
  'cron.add': { params: CronJobInput; answer: CronJob };
  'cron.update': { params: { id: string; patch: CronJobPatch }; answer: CronJob };
  'cron.remove': { params: { id: string }; answer: { removed: boolean } };
  /** Also runs a disabled job. */
  'cron.run': { params: { id: string }; answer: { runId: string; sessionKey: string } };
  'cron.stop': { params: { id: string }; answer: { stopped: boolean } };
  'cron.runs': { params: CronRunsParams; answer: { entries: CronRunLogEntry[]; total: number } };
  'doctor.memory.status': { params: Nothing; answer: { dreaming: DreamingStatus } };
  'doctor.memory.dreamDiary': { params: Nothing; answer: DreamDiary };
  'skills.status': { params: Nothing; answer: { skills: SkillStatusEntry[] } };
  /** Answered once every server has started or failed, after a minute at the latest. */
  'mcp.status': { params: Nothing; answer: { failed: McpServerFailure[] } };
  'skills.update': { params: { skillKey: string; enabled: boolean }; answer: Nothing };
}

export type GatewayMethod = keyof GatewayMethods;
export type ParamsOf<Method extends GatewayMethod> = GatewayMethods[Method]['params'];
/**
 * `AnswerOf<'cron.stop'>` is `{ stopped: boolean }`. For a union of methods it gives a union of
 * answers, so a function must be generic in the method to keep each answer with its request.
 */
export type AnswerOf<Method extends GatewayMethod> = GatewayMethods[Method]['answer'];
