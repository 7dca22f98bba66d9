/*
 * Connects the names of the gateway's methods with the code that answers them. A handler takes raw
 * parameters, checks them with the helpers from params, and passes the work on to the sessions,
 * runs, scheduler or configuration. Handlers keep no state of their own; what they share is the
 * services and the knowledge of which sessions are busy. Checks come before changes where both
 * occur, so that a refused request leaves a session as it was. Several handlers go through
 * sessionIn, which can restart an idle session before it is used.
 */
import { statSync } from 'node:fs';
import { isCronSessionKey, parseCronSessionKey } from '@shared/cowork/sessionKeys';
import { isRecord } from '@shared/json';
import {
  type AnswerOf,
  type ChatAttachment,
  type ChatSendParams,
  type GatewayMethod,
  OPENCLAW_GOAL_ACTIONS,
  type OpenClawApprovalDecision,
} from '@shared/runtime';
import { absolute, agentSettings } from './config/agent';
import type { Dreaming } from './memory/dreaming/Dreaming';
import { changeGoal } from './run/goals';
import type { Runs } from './run/Runs';
import type { Client } from './server/clients';
import {
  isText,
  oneOf,
  optionalCount,
  optionalFlag,
  optionalList,
  optionalText,
  type Params,
  requiredFlag,
  requiredText,
} from './server/params';
import type { Methods } from './server/server';
import type { Services } from './services';
import { selectRows, toRow } from './sessions/rows';
import { agentIdOf } from './sessions/sessions';
import { settingsIn } from './sessions/settings';
import { skillStatus } from './skills';

/**
 * Ties each handler to the answer type of its method, so a missing method or an answer of the
 * wrong shape fails when types are checked.
 */
type Table = {
  [Method in GatewayMethod]: (params: Params, client: Client) => AnswerOf<Method> | Promise<AnswerOf<Method>>;
};

const DECISIONS: readonly OpenClawApprovalDecision[] = ['allow-once', 'allow-always', 'deny'];
const DEFAULT_HISTORY = 50;
/** Shorter than the caller's limit, so that the reason still arrives. */
const COMPACTION_LIMIT_MS = 110_000;

/** All methods of the gateway. */
export function gatewayMethods(services: Services, runs: Runs, dreaming: Dreaming): Methods {
  // Handlers read config.current anew with each request. A copy taken here would go stale once the
  // configuration is replaced.
  const { config, sessions, approvals, stateDir, scheduler } = services;

  /** Returns the session of a request. A session that was idle for too long is reset first. */
  const sessionIn = (params: Params, name: 'key' | 'sessionKey') => {
    const key = requiredText(params, name);
    const idleMinutes = config.current.session?.reset?.idleMinutes;
    // An unknown session gets infinity, so the idle time becomes minus infinity and never exceeds
    // the limit. There is nothing to restart then.
    const idleSince = sessions.find(key)?.updatedAt ?? Number.POSITIVE_INFINITY;
    // Sessions of helpers are never reset: they may be read much later, but nobody continues them.
    // The same holds for the runs of jobs.
    if (sessions.find(key)?.helper || isCronSessionKey(key)) return key;
    // With idleMinutes at 30, a session restarts after more than 1,800,000 ms without an update.
    // Zero or no value turns this off, and a busy session is left alone, because a restart would
    // take the conversation from under its run.
    if (idleMinutes && !runs.isBusy(key) && Date.now() - idleSince > idleMinutes * 60_000) sessions.restart(key);
    return key;
  };
  // The order matters: first the run ends, then the tools let go of the session, and only then the
  // entry is removed. A run that was still going could otherwise write to a session that is
  // already gone.
  const deleteSession = async (key: string, deleteTranscript: boolean) => {
    await runs.stop(key);
    (await services.toolbox()).endSession(key);
    // Wait for a summary that is still being written, because it would restore the session.
    await runs.hold(key, async () => sessions.remove([key], deleteTranscript));
  };
  // The session must exist, since a missing entry is not handled here. The caller changes the
  // session just before.
  const rowOf = (key: string) => toRow(key, sessions.find(key)!, runs.isBusy(key), config.current);
  // An unknown session yields an empty list, and its transcript is not touched.
  const checkpointsOf = (key: string) => (sessions.find(key) ? sessions.transcript(key).checkpoints : []);

  const table: Table = {
    'config.get': () => ({ hash: config.hash }),
    'config.set': params => {
      config.set(requiredText(params, 'raw'), optionalText(params, 'baseHash'));
      return { hash: config.hash };
    },

    'chat.send': async params => {
      // Checked before sessionIn, so that a message which is refused cannot restart an idle
      // session. The key that sessionIn returns is not needed; it is called for the restart, which
      // must come before the new run makes the session busy.
      const request = chatRequest(params, config.current.agents?.defaults?.mediaMaxMb);
      sessionIn(params, 'sessionKey');
      return { runId: await runs.start(request) };
    },
    'chat.abort': async params => {
      const runIds = await runs.stop(requiredText(params, 'sessionKey'), optionalText(params, 'runId'));
      return { aborted: runIds.length > 0, runIds };
    },
    'chat.history': params => {
      // The session is looked up again below, because sessionIn may just have restarted it.
      const key = sessionIn(params, 'sessionKey');
      const limit = optionalCount(params, 'limit') ?? DEFAULT_HISTORY;
      return { messages: sessions.find(key) ? sessions.transcript(key).history(limit) : [] };
    },

    'sessions.subscribe': (_params, client) => {
      // Set before the approvals are repeated, because this client would not yet count as a
      // subscriber during the repetition.
      client.subscribed = true;
      approvals.repeat();
      // Not awaited, so the answer doesn't depend on how long the scheduler takes to load.
      void scheduler().then(it => it.open());
      return { subscribed: true };
    },
    'sessions.list': params => {
      const rows = [...sessions.all()].map(([key, entry]) => toRow(key, entry, runs.isBusy(key), config.current));
      const limit = optionalCount(params, 'limit');
      const activeMinutes = optionalCount(params, 'activeMinutes');
      return { sessions: selectRows(rows, { limit, activeMinutes, search: optionalText(params, 'search') }) };
    },
    'sessions.patch': params => {
      // Read before sessionIn, so that invalid settings fail without restarting the session.
      const changes = settingsIn(params, config.current);
      const key = sessionIn(params, 'key');
      const { providerOverride, modelOverride } = sessions.change(key, changes);
      const agentModel = agentSettings(config.current, agentIdOf(key), stateDir).model;
      // An override wins over the model of the agent. The provider is what stands before the first
      // slash: a/b/c gives a, even if the rest has slashes of its own. Without any model, both
      // fields stay undefined.
      const model = modelOverride ? `${providerOverride}/${modelOverride}` : agentModel;
      return { entry: rowOf(key), resolved: { model, modelProvider: model?.split('/', 1)[0] } };
    },
    'sessions.queueSteer': params => {
      const message = requiredText(params, 'message');
      // Takes the key directly and not through sessionIn, so steering never restarts a session. A
      // returned reason means that the message was not queued.
      const reason = runs.steer(requiredText(params, 'key'), requiredText(params, 'idempotencyKey'), message);
      return reason ? { queued: false, reason } : { queued: true };
    },
    'sessions.goal': params => {
      const action = oneOf(params, 'action', OPENCLAW_GOAL_ACTIONS);
      const key = sessionIn(params, 'key');
      const goal = changeGoal(sessions.find(key)?.goal, action, optionalText(params, 'text') ?? '', Date.now());
      // Asking for the status must not write to the session. The other actions store what
      // changeGoal returned.
      if (action !== 'status') sessions.change(key, { goal });
      return { goal };
    },
    'sessions.compact': async params => {
      const key = sessionIn(params, 'key');
      // Answered at once, because hold would be taken for a session whose run is still using the
      // transcript.
      if (runs.isBusy(key)) return { compacted: false, reason: 'a run is active' };
      if (!sessions.find(key)) return { compacted: false, reason: 'the session is empty' };
      // Deletion takes hold of the same key, so it cannot remove the session in the middle of a
      // summary.
      return runs.hold(key, async () => {
        const [{ compact, keptByCompaction }, { setScene }] = await Promise.all([
          import('./run/context/compaction'),
          import('./run/scene'),
        ]);
        const scene = await setScene(services, config.current, key);
        const kept = keptByCompaction(scene, 'manual');
        if (!kept) return { compacted: false, reason: 'there is nothing to shorten' };
        // The time counts from here. Loading the modules and setting the scene come on top of it.
        const { completed } = await compact(scene, 'manual', kept, AbortSignal.timeout(COMPACTION_LIMIT_MS));
        return { compacted: completed };
      });
    },
    'sessions.compaction.list': params => ({ checkpoints: checkpointsOf(requiredText(params, 'key')) }),
    'sessions.compaction.get': params => {
      const id = requiredText(params, 'checkpointId');
      const checkpoint = checkpointsOf(requiredText(params, 'key')).find(({ checkpointId }) => checkpointId === id);
      if (!checkpoint) throw new Error(`checkpoint not found: ${id}`);
      return checkpoint;
    },
    'sessions.delete': async params => {
      const key = requiredText(params, 'key');
      const deleteTranscript = optionalFlag(params, 'deleteTranscript');
      // Collected while the session still has its entry. The helpers are then deleted one after
      // the other, each with the same steps as the session itself.
      const helpers = sessions.helpersOf(new Set([key]));
      await deleteSession(key, deleteTranscript);
      for (const helper of helpers) await deleteSession(helper, deleteTranscript);
      const job = parseCronSessionKey(key);
      // A job's own key stands for all its runs.
      if (job?.cacheKey === key) await (await scheduler()).removeConversations(job.jobId, deleteTranscript);
      return { deleted: true };
    },

    'exec.approval.resolve': params => ({
      resolved: approvals.resolve(requiredText(params, 'id'), oneOf(params, 'decision', DECISIONS)),
    }),
    'plugin.approval.resolve': params => {
      // The values are checked and then dropped: a malformed request fails as with exec approvals,
      // while a valid one gets false.
      requiredText(params, 'id');
      oneOf(params, 'decision', DECISIONS);
      return { resolved: false };
    },

    'cron.list': async params => {
      const [limit, query] = [optionalCount(params, 'limit'), optionalText(params, 'query')];
      return {
        jobs: (await scheduler()).list({ includeDisabled: optionalFlag(params, 'includeDisabled'), limit, query }),
      };
    },
    'cron.add': async params => (await scheduler()).add(params),
    'cron.update': async params => {
      const { patch } = params;
      if (!isRecord(patch)) throw new Error('patch must be a record');
      return (await scheduler()).update(requiredText(params, 'id'), patch);
    },
    'cron.remove': async params => ({ removed: await (await scheduler()).remove(requiredText(params, 'id')) }),
    'cron.run': async params => (await scheduler()).run(requiredText(params, 'id')),
    'cron.stop': async params => ({ stopped: await (await scheduler()).stop(requiredText(params, 'id')) }),
    'cron.runs': async params => {
      // Makes pairs that are spread into the query below. If only limit is 20, the result is limit
      // 20 with offset, startMs and endMs undefined. The order of sorting is lenient: whatever is
      // not asc counts as desc, without an error.
      const numbers = ['limit', 'offset', 'startMs', 'endMs'].map(name => [name, optionalCount(params, name)]);
      return (await scheduler()).logOf({
        scope: oneOf(params, 'scope', ['job', 'all']),
        id: optionalText(params, 'id'),
        sortDir: params.sortDir === 'asc' ? 'asc' : 'desc',
        ...Object.fromEntries(numbers),
      });
    },

    'doctor.memory.status': async () => ({ dreaming: await dreaming.status() }),
    'doctor.memory.dreamDiary': () => dreaming.diary(),

    'mcp.status': async () => ({ failed: await (await services.toolbox()).mcpFailures() }),

    'skills.status': async () => ({ skills: await skillStatus(config.current) }),
    'skills.update': params => {
      config.enableSkill(requiredText(params, 'skillKey'), requiredFlag(params, 'enabled'));
      return {};
    },
  };
  // The table was checked method by method above; the server takes the more general type.
  return table as Methods;
}

const isAttachment = (value: unknown): value is ChatAttachment =>
  isRecord(value) && isText(value.name) && isText(value.mimeType) && isText(value.data);

/**
 * A path that doesn't exist makes statSync throw. This counts as no directory, so the caller can
 * report it in its own words.
 */
function isDirectory(path: string): boolean {
  try {
    return statSync(path).isDirectory();
  } catch {
    return false;
  }
}

const DEFAULT_IMAGE_MB = 30;

/**
 * Throws at the first problem and changes nothing, so it can run before the session is touched.
 * The default for maxMb applies when the configuration sets no limit.
 */
function chatRequest(params: Params, maxMb = DEFAULT_IMAGE_MB): ChatSendParams {
  const message = optionalText(params, 'message') ?? '';
  const attachments = optionalList(params, 'attachments', isAttachment) ?? [];
  const cwd = optionalText(params, 'cwd');
  if (message.includes('\0')) throw new Error('message must not hold a NUL character');
  // Images alone are enough, blanks alone are not. The message itself is passed on untrimmed.
  if (!message.trim() && attachments.length === 0) throw new Error('message must not be empty');
  for (const { name, mimeType, data } of attachments) {
    if (!mimeType.startsWith('image/')) throw new Error(`attachments: ${name} is not an image`);
    // Base64 uses four characters for three bytes. At 30 MB the limit is 31,457,280 bytes, so
    // 41,943,040 characters still pass. Padding counts as data, which can make an image seem up to
    // two bytes larger.
    if (data.length * 0.75 > maxMb * 1024 * 1024) throw new Error(`attachments: ${name} is larger than ${maxMb} MB`);
  }
  // The absolute path serves the check only; the request keeps the path as it was given.
  if (cwd && !isDirectory(absolute(cwd))) throw new Error(`cwd is not a directory: ${cwd}`);
  return {
    sessionKey: requiredText(params, 'sessionKey'),
    idempotencyKey: requiredText(params, 'idempotencyKey'),
    message,
    attachments,
    cwd,
    deliver: optionalFlag(params, 'deliver'),
    skillIds: optionalList(params, 'skillIds', isText),
    readOnly: optionalFlag(params, 'readOnly'),
  };
}
