import {
  buildOpenClawTranscriptOversizedError,
  inspectOpenClawTranscriptSafety,
  inspectTranscriptFile,
} from '@main/sync';
import { OpenClawTranscriptSafetyStatus } from '@shared/openclawEngine/transcriptSafety';
import { type ChatSendParams, OPENCLAW_CHAT_SEND_PAYLOAD_SAFE_LIMIT_BYTES } from '@shared/runtime';
import { memoryOf, type Turns } from '../turns';

/** Allowance for the JSON around the parameters. */
const FRAME_BYTES = 256;

interface RunPlace {
  sessionId: string;
  agentId: string;
  sessionKey: string;
}

/** Throws if the session's transcript is too large for the runtime to load. */
export function assertTranscriptSafeForRun(turns: Turns, { sessionId, ...place }: RunPlace): void {
  const inspection = inspectTranscript(turns, sessionId, place);
  const details = [`Session ${sessionId}.`, `OpenClaw key ${place.sessionKey}.`];
  const bytes = `Transcript bytes ${inspection.transcriptBytes ?? 'unknown'}.`;
  switch (inspection.status) {
    case OpenClawTranscriptSafetyStatus.Unknown: {
      const reason = `Reason ${inspection.reason ?? 'unknown'}.`;
      console.debug('[OpenClawRuntime] transcript safety inspection was inconclusive.', ...details, reason);
      return;
    }
    case OpenClawTranscriptSafetyStatus.CompactionRequired:
      console.log('[OpenClawRuntime] active transcript reached the managed compaction threshold.', ...details, bytes);
      return;
    case OpenClawTranscriptSafetyStatus.Blocked:
      console.warn(
        '[OpenClawRuntime] blocked a run before gateway transcript loading because the active transcript is oversized.',
        ...details,
        bytes,
      );
      throw buildOpenClawTranscriptOversizedError(inspection);
  }
}

/** Remembers where the transcript is, because the path changes only when the runtime starts the session over. */
function inspectTranscript(turns: Turns, sessionId: string, place: Omit<RunPlace, 'sessionId'>) {
  const memory = memoryOf(turns, sessionId);
  const again = memory.transcriptPath && inspectTranscriptFile(memory.transcriptPath);
  if (again && again.status !== OpenClawTranscriptSafetyStatus.Unknown) return again;
  const found = inspectOpenClawTranscriptSafety({ stateDir: turns.engine.getStateDir(), ...place });
  memory.transcriptPath = found.transcriptPath;
  return found;
}

/** Throws before the gateway would close the connection, which would fail every running turn. */
export function assertOpenClawChatSendPayloadWithinLimit(
  sessionId: string,
  { attachments = [], ...params }: ChatSendParams,
): void {
  // The length of images is added without serialising them, because base64 needs no escapes.
  const base64Bytes = attachments.reduce((sum, { data }) => sum + data.length, 0);
  const rest = { ...params, attachments: attachments.map(({ name, mimeType }) => ({ name, mimeType, data: '' })) };
  const estimatedFrameBytes = FRAME_BYTES + Buffer.byteLength(JSON.stringify(rest)) + base64Bytes;
  const safeLimit = OPENCLAW_CHAT_SEND_PAYLOAD_SAFE_LIMIT_BYTES;
  if (estimatedFrameBytes <= safeLimit) return;
  console.warn(
    '[OpenClawRuntime] chat.send payload exceeded safe limit.',
    `Session ${sessionId}.`,
    `Estimated ${estimatedFrameBytes} bytes.`,
    `Safe limit ${safeLimit} bytes.`,
    `Attachments ${attachments.length}.`,
    `Attachment base64 total ${base64Bytes} bytes.`,
  );
  throw new Error(
    `chat.send payload too large: estimated ${estimatedFrameBytes} bytes exceeds safe limit ${safeLimit} bytes; attachments ${attachments.length}; attachment base64 bytes ${base64Bytes}`,
  );
}
