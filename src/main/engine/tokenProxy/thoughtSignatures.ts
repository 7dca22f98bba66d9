import { isRecord, parseJson, recordOf } from '@shared/json';
import { GEMINI_FALLBACK_THOUGHT_SIGNATURE } from '@shared/providers/thoughtSignature';

type Fields = Record<string, unknown>;

/**
 * Gemini refuses tool calls without a signature, and looks for it in three places. Returns the same bytes if nothing is
 * missing.
 */
export function hydrateGeminiChatCompletionsBody(bytes: Buffer): Buffer {
  const body = parseJson(bytes.toString());
  if (!isRecord(body) || !/gemini/i.test(String(body.model)) || !Array.isArray(body.messages)) return bytes;
  const before = JSON.stringify(body);
  for (const message of body.messages.filter(isRecord)) {
    if (Array.isArray(message.tool_calls)) message.tool_calls.filter(isRecord).forEach(signToolCall);
  }
  const after = JSON.stringify(body);
  return after === before ? bytes : Buffer.from(after);
}

function signToolCall(call: Fields) {
  const inner = isRecord(call.function) ? call.function : undefined;
  const known = [signatureIn(call), inner && signatureIn(inner), inner?.thought_signature];
  const signature = known.find(value => typeof value === 'string' && value) ?? GEMINI_FALLBACK_THOUGHT_SIGNATURE;
  sign(call, signature);
  if (!inner) return;
  sign(inner, signature);
  inner.thought_signature = signature;
}

function signatureIn({ extra_content: extra }: Fields): unknown {
  return isRecord(extra) && isRecord(extra.google) ? extra.google.thought_signature : undefined;
}

function sign(target: Fields, signature: unknown) {
  const extra = recordOf(target.extra_content);
  const google = recordOf(extra.google);
  target.extra_content = { ...extra, google: { ...google, thought_signature: signature } };
}
