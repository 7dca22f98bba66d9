/*
 * Builds a chat completions request from a Messages request, without changing its input. System
 * texts become leading messages, and each message is split by block type into tool messages,
 * content parts, tool calls and reasoning. One message can therefore turn into several, or into
 * none. Fields that are not picked by name, such as metadata, are left out.
 */
import { isRecord, recordOf } from '@shared/json';
import { googleSignature, withExtraContent } from './extraContent';
import { type Fields, pick, toArray, toText } from './fields';

/** Converts a Messages request into one for chat completions. `tool_choice` keeps its form. */
export function anthropicToOpenAI(body: unknown): Fields {
  const request = recordOf(body);
  const messages = toArray(request.messages).flatMap(message => {
    const { role, content } = recordOf(message);
    return convertMessageToOpenAI(toText(role) || 'user', content);
  });
  const tools = toArray(request.tools)
    .map(recordOf)
    .filter(({ type }) => type !== 'BatchTool')
    .map(toFunctionTool);
  return {
    ...pick(request, 'model'),
    messages: [...systemMessages(request.system), ...messages],
    ...pick(request, 'max_tokens', 'temperature', 'top_p'),
    ...(request.stop_sequences !== undefined && { stop: request.stop_sequences }),
    ...pick(request, 'stream'),
    ...(tools.length > 0 && { tools }),
    ...pick(request, 'tool_choice'),
  };
}

function systemMessages(system: unknown): Fields[] {
  // Each system block gives a message of its own; empty texts are dropped below.
  const texts = typeof system === 'string' ? [system] : toArray(system).map(block => toText(recordOf(block).text));
  return texts.filter(Boolean).map(content => ({ role: 'system', content }));
}

const toFunctionTool = ({ name, description, input_schema }: Fields): Fields => ({
  type: 'function',
  function: { name: toText(name), description, parameters: cleanSchema(input_schema) },
});

/** Tool results become messages of their own. They come first, because they answer the message before. */
function convertMessageToOpenAI(role: string, content: unknown): Fields[] {
  if (typeof content === 'string') return [{ role, content }];
  const blocks = toArray(content).map(recordOf);
  // An empty list still yields a message, unlike a list whose blocks all convert to nothing.
  if (blocks.length === 0) return [{ role, content: null }];

  const results = blocks.filter(({ type }) => type === 'tool_result').map(toToolMessage);
  // toContentPart returns a list, so blocks of other types and empty ones vanish here.
  const parts = blocks.flatMap(toContentPart);
  const calls = blocks.filter(({ type }) => type === 'tool_use').map(toToolCall);
  const thoughts = role === 'assistant' ? blocks.map(thoughtOf).join('') : '';
  // A message that held nothing but tool results must not leave an empty message behind them.
  if (!parts.length && !calls.length && !thoughts) return results;

  const [only] = parts;
  // A single text is sent as a plain string; two texts, or a text with an image, stay a list of
  // parts.
  const isPlainText = parts.length === 1 && only?.type === 'text';
  return [
    ...results,
    {
      role,
      content: isPlainText ? only.text : parts.length ? parts : null,
      ...(calls.length > 0 && { tool_calls: calls }),
      ...(thoughts && { reasoning_content: thoughts }),
    },
  ];
}

const toToolMessage = ({ tool_use_id, content }: Fields): Fields => ({
  role: 'tool',
  tool_call_id: toText(tool_use_id),
  content: stringifyUnknown(content),
});

function toContentPart({ type, text, source }: Fields): Fields[] {
  if (type === 'text') return toText(text) ? [{ type, text }] : [];
  if (type !== 'image') return [];
  const { media_type, data } = recordOf(source);
  // An image that has no inline data, for example one given by URL, is dropped.
  if (!toText(data)) return [];
  return [{ type: 'image_url', image_url: { url: `data:${toText(media_type) || 'image/png'};base64,${data}` } }];
}

function toToolCall({ id, name, input, extra_content, thought_signature }: Fields): Fields {
  // Extra content already on the block wins over a bare signature.
  const signature = toText(thought_signature);
  return {
    id: toText(id),
    type: 'function',
    function: { name: toText(name), arguments: stringifyUnknown(input ?? {}) },
    ...withExtraContent(extra_content ?? (signature ? googleSignature(signature) : undefined)),
  };
}

const thoughtOf = ({ type, thinking, text }: Fields) => (type === 'thinking' ? toText(thinking) || toText(text) : '');

/**
 * JSON.stringify(undefined) would return undefined instead of text, so a missing value becomes the
 * two quote characters of an empty JSON string.
 */
const stringifyUnknown = (value: unknown): string => (typeof value === 'string' ? value : JSON.stringify(value ?? ''));

/** Removes the format "uri", which some providers refuse. */
function cleanSchema(schema: unknown): Fields {
  // The copy keeps the delete below from changing the caller's schema.
  const cleaned = { ...recordOf(schema) };
  if (cleaned.format === 'uri') delete cleaned.format;
  if (isRecord(cleaned.properties)) {
    const properties = Object.entries(cleaned.properties);
    // Recursion follows properties and items; schemas under other keywords, such as anyOf, keep
    // their formats.
    cleaned.properties = Object.fromEntries(properties.map(([name, property]) => [name, cleanSchema(property)]));
  }
  if (cleaned.items !== undefined) cleaned.items = cleanSchema(cleaned.items);
  return cleaned;
}
