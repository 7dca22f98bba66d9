import { buildOpenClawTranscriptOversizedError, inspectOpenClawTranscriptSafety } from '@main/sync';
import { OpenClawTranscriptSafetyStatus } from '@shared/openclawEngine/transcriptSafety';
import { type ChatSendParams, OPENCLAW_CHAT_SEND_PAYLOAD_SAFE_LIMIT_BYTES } from '@shared/runtime';

/** Room for the frame around the parameters. */
const FRAME_BYTES = 256;

interface RunPlace {
  stateDir: string;
  sessionId: string;
  agentId: string;
  sessionKey: string;
}

/** Fails when the runtime would have to load a conversation that it cannot hold. */
export function assertTranscriptSafeForRun({ sessionId, ...place }: RunPlace): void {
  const inspection = inspectOpenClawTranscriptSafety(place);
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

/** The gateway closes the connection over a frame that is too big, and every running turn would end with it. */
export function assertOpenClawChatSendPayloadWithinLimit(
  sessionId: string,
  { attachments = [], ...params }: ChatSendParams,
): void {
  // Images are counted, not serialised: base64 needs no escapes.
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
