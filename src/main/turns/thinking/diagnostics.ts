/*
 * Builds one-line debug entries about messages and agent events, printed only when an environment
 * variable was set to 1 at the time this module loaded. The summarizers accept unknown input and
 * test its shape themselves, so a malformed payload gives a short note or undefined. An event that
 * carries a message is described by its own fields followed by the summary of that message.
 */
import { isRecord, recordOf } from '@shared/json';

/** Logs how thinking arrives: lengths, counts and ids, never the text itself. */
const THINKING_DIAGNOSTICS_ENABLED = process.env.CRUBELAI_THINKING_DIAGNOSTICS === '1';

const TRACED_STREAMS = ['assistant', 'thinking', 'tool', 'tools', 'lifecycle'];
const TOOL_CALL_TYPES: unknown[] = ['toolCall', 'tool_use', 'tool_call'];

/** Writes details as `name=value`. `summary` is a function, so that it costs nothing while the log is off. */
export function logThinkingDiagnostic(
  point: string | (() => string | undefined),
  details: Record<string, unknown> = {},
  summary?: () => string,
): void {
  if (!THINKING_DIAGNOSTICS_ENABLED) return;
  const first = typeof point === 'string' ? point : point();
  // A point function that returns undefined cancels the whole line, while empty details or a
  // missing summary just drop out.
  if (first) console.debug(['[ThinkingDiag]', first, named(details), summary?.()].filter(Boolean).join(' '));
}

export function summarizeThinkingMessageForDiagnostics(message: unknown): string {
  if (!isRecord(message)) return `message=${message === null ? 'null' : typeof message}`;
  const content = Array.isArray(message.content) ? message.content.filter(isRecord) : [];
  // Gives one length per block of the type: thoughts of 5 and 0 characters print as [5,0], so an
  // empty block stays visible.
  const lengths = (type: string, field: string) =>
    `[${content
      .filter(block => block.type === type)
      .map(block => lengthOf(block[field]))
      .join(',')}]`;
  return named({
    role: typeof message.role === 'string' ? message.role : '?',
    id: tail(message.id),
    thinkingBlocks: lengths('thinking', 'thinking'),
    textBlocks: lengths('text', 'text'),
    toolCalls: content.filter(block => TOOL_CALL_TYPES.includes(block.type)).length,
  });
}

export function summarizeAgentEventForThinkingDiagnostics(payload: unknown, frameSeq?: number): string | undefined {
  if (!isRecord(payload)) return undefined;
  const stream = typeof payload.stream === 'string' ? payload.stream.trim() : '';
  // The undefined returned here makes the logger skip the event when this summary is used as its
  // point.
  if (!TRACED_STREAMS.includes(stream)) return undefined;
  const data = recordOf(payload.data);
  const message = data.message ?? payload.message;
  const details = named({
    stream,
    frameSeq,
    payloadSeq: typeof payload.seq === 'number' ? payload.seq : undefined,
    run: tail(payload.runId),
    phase: data.phase,
    textChars: lengthOf(data.text),
    deltaChars: lengthOf(data.delta),
    replace: data.replace === true,
    toolCall: tail(data.toolCallId),
  });
  const rest = message ? summarizeThinkingMessageForDiagnostics(message) : `dataKeys=[${Object.keys(data).join(',')}]`;
  return `agent ${details} ${rest}`;
}

/**
 * A missing, empty or non-string id becomes undefined, which is printed as a dash.
 */
export const tail = (id: unknown) => (typeof id === 'string' && id ? id.slice(-12) : undefined);

const lengthOf = (value: unknown) => (typeof value === 'string' ? value.length : 0);

const named = (details: Record<string, unknown>) =>
  Object.entries(details)
    .map(([name, value]) => `${name}=${value ?? '-'}`)
    .join(' ');
