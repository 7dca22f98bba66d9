/*
 * Judges by file size alone whether a session's transcript can be loaded. The way leads from the
 * agent's directory through `sessions.json` to the entry of the session key, and from there to a
 * file that must lie inside the sessions directory. A step that fails ends the check with status
 * unknown and a reason, while `attempt` catches the errors of the file system. Nothing is kept
 * between calls.
 */
import fs from 'node:fs';
import path from 'node:path';
import { isRecord, parseJson } from '@shared/json';
import {
  OpenClawTranscriptSafetyErrorCode,
  OpenClawTranscriptSafetyLimit,
  OpenClawTranscriptSafetyStatus,
} from '@shared/openclawEngine/transcriptSafety';

const OPENCLAW_SESSION_STORE_MAX_BYTES = 16 * 1024 * 1024;
/**
 * Allows no slash and wants a letter or digit first, so the id can only name a file directly in
 * the sessions directory: `../one` fails at its first character.
 */
const SAFE_SESSION_ID = /^[A-Za-z0-9][A-Za-z0-9._-]{0,127}$/;

export interface TranscriptSafetyInspection {
  status: OpenClawTranscriptSafetyStatus;
  /** Only with a status that describes the size. */
  transcriptBytes?: number;
  transcriptPath?: string;
  /** The reason if the status is unknown. */
  reason?: string;
}

/**
 * The higher limit comes first, since a size that reaches it also reaches the lower one. A limit
 * itself belongs to the stricter status: 67,108,863 bytes require compaction, 67,108,864 are
 * blocked.
 */
export function classifyOpenClawTranscriptSize(bytes: number): OpenClawTranscriptSafetyStatus {
  if (bytes >= OpenClawTranscriptSafetyLimit.HardBytes) return OpenClawTranscriptSafetyStatus.Blocked;
  if (bytes >= OpenClawTranscriptSafetyLimit.SoftBytes) return OpenClawTranscriptSafetyStatus.CompactionRequired;
  return OpenClawTranscriptSafetyStatus.Safe;
}

/**
 * Checks the size of the file that the runtime has to load. Never throws and never reads the file. The calls are
 * synchronous: every prompt waits for this, and asynchronous ones would take ten times as long.
 */
export function inspectOpenClawTranscriptSafety(place: {
  stateDir: string;
  agentId: string;
  sessionKey: string;
}): TranscriptSafetyInspection {
  const agentsDir = path.resolve(place.stateDir, 'agents');
  const sessionsDir = path.resolve(agentsDir, place.agentId, 'sessions');
  if (!isInside(agentsDir, sessionsDir)) return unknown('invalid_agent_sessions_path');

  const storeFile = path.join(sessionsDir, 'sessions.json');
  const found = examine(storeFile);
  if (!found) return unknown('session_store_missing');
  if (!found.isFile()) return unknown('session_store_not_file');
  // Comes before the read, which would hold up the whole process while a huge store is loaded and
  // parsed. Exactly 16 MiB still passes.
  if (found.size > OPENCLAW_SESSION_STORE_MAX_BYTES) return unknown('session_store_too_large');
  const sessions = parseJson(readFileOrEmpty(storeFile));
  if (sessions === undefined) return unknown('session_store_invalid');
  // Counts own keys only, so a session key such as `constructor` does not find an inherited
  // property.
  const entry =
    isRecord(sessions) && Object.hasOwn(sessions, place.sessionKey) ? sessions[place.sessionKey] : undefined;
  if (!isRecord(entry)) return unknown('session_entry_missing');

  const transcriptPath = resolveTranscriptPath(sessionsDir, entry);
  if (!transcriptPath) return unknown('transcript_path_unresolved');
  return inspectTranscriptFile(transcriptPath);
}

/** Like `inspectOpenClawTranscriptSafety` for a known file. Saves reading the session store, which grows over time. */
export function inspectTranscriptFile(transcriptPath: string): TranscriptSafetyInspection {
  const transcript = examine(transcriptPath);
  if (!transcript) return { ...unknown('transcript_missing'), transcriptPath };
  if (!transcript.isFile()) return { ...unknown('transcript_not_file'), transcriptPath };
  const { size } = transcript;
  return { status: classifyOpenClawTranscriptSize(size), transcriptBytes: size, transcriptPath };
}

export function buildOpenClawTranscriptOversizedError({ transcriptBytes }: TranscriptSafetyInspection): Error {
  const limit = OpenClawTranscriptSafetyLimit.HardBytes;
  return new Error(
    `${OpenClawTranscriptSafetyErrorCode.ActiveTranscriptOversized}: active OpenClaw transcript is ${transcriptBytes ?? limit} bytes; safe limit is ${limit} bytes`,
  );
}

/** Only accepts files that are really inside the sessions directory, because the entry can contain any path or link. */
function resolveTranscriptPath(
  sessionsDir: string,
  { sessionFile, sessionId }: Record<string, unknown>,
): string | undefined {
  const file = typeof sessionFile === 'string' ? sessionFile.trim() : '';
  const id = typeof sessionId === 'string' ? sessionId.trim() : '';
  const candidates = [
    ...(file ? [path.resolve(sessionsDir, file)] : []),
    ...(SAFE_SESSION_ID.test(id) ? [path.join(sessionsDir, `${id}.jsonl`)] : []),
  ];
  // Has to be resolved like the candidates: if the state directory is itself reached through a
  // link, real file paths would not lie inside the unresolved one.
  const realSessionsDir = realPathOf(sessionsDir);
  // `sessionFile` goes first. A candidate that passes both checks is returned without a test that
  // it exists; `inspectTranscriptFile` reports a missing one.
  for (const candidate of candidates) {
    if (!isInside(sessionsDir, candidate)) continue;
    const real = realPathOf(candidate);
    if (isInside(realSessionsDir, real)) return real;
  }
  return undefined;
}

/**
 * Compares the paths as they are written, without touching the disk. From `/s/agents` to
 * `/s/agents/main` the relative path is `main`, inside; to `/s/x` it is `../x`, outside. The
 * parent itself does not count as inside.
 */
function isInside(parent: string, candidate: string): boolean {
  const relative = path.relative(parent, candidate);
  return relative !== '' && !relative.startsWith('..') && !path.isAbsolute(relative);
}

const unknown = (reason: string): TranscriptSafetyInspection => ({
  status: OpenClawTranscriptSafetyStatus.Unknown,
  reason,
});

/**
 * Follows links, so type and size are those of the target. A file that cannot be examined for lack
 * of permission looks the same as a missing one.
 */
function examine(file: string): fs.Stats | undefined {
  return attempt(() => fs.statSync(file));
}

const readFileOrEmpty = (file: string) => attempt(() => fs.readFileSync(file, 'utf8')) ?? '';
const realPathOf = (file: string) => attempt(() => fs.realpathSync.native(file)) ?? file;

function attempt<Result>(read: () => Result): Result | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}
