import { existsSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import type { LanguageModelV3Message, LanguageModelV3Prompt } from '@ai-sdk/provider';
import { type ImageBlock, OpenClawApi, type ToolResultMessage, type UserMessage } from '@shared/runtime';
import type { ProviderData, StoredAssistantMessage, StoredMessage } from '../sessions/message';
import { callIdFor } from './callIds';
import type { Model } from './catalog';

type UserPart = Extract<LanguageModelV3Message, { role: 'user' }>['content'][number];
type AssistantPart = Extract<LanguageModelV3Message, { role: 'assistant' }>['content'][number];
type ResultPart = Extract<LanguageModelV3Message, { role: 'tool' }>['content'][number];

/** APIs that accept images in tool results. */
const IMAGES_IN_RESULTS: ReadonlySet<string> = new Set([
  OpenClawApi.AnthropicMessages,
  OpenClawApi.OpenAIResponses,
  OpenClawApi.OpenAIChatGPTResponses,
]);

/** Converts the conversation for the provider packages. */
export async function toPrompt(
  system: string,
  messages: readonly StoredMessage[],
  model: Model,
): Promise<LanguageModelV3Prompt> {
  const prompt: LanguageModelV3Prompt = [{ role: 'system', content: system }];
  let idOf = asItIs;
  for (let at = 0; at < messages.length; at++) {
    const message = messages[at]!;
    if (message.role === 'user') addUserParts(prompt, await userParts(message, model));
    else if (message.role === 'assistant') {
      idOf = message.model === model.ref ? asItIs : callIdFor;
      const content = assistantParts(message, model, idOf);
      // After a stop there may be only thoughts, which providers don't accept as an answer.
      if (content.some(part => part.type !== 'reasoning')) prompt.push({ role: 'assistant', content });
    } else if (message.role === 'toolResult') {
      const results = resultsFrom(messages, at);
      const { content, imagesAside } = await resultParts(results, model, idOf);
      prompt.push({ role: 'tool', content });
      addUserParts(prompt, imagesAside);
      at += results.length - 1;
    }
  }
  return prompt;
}

type IdForm = (callId: string) => string;
const asItIs: IdForm = id => id;

/** Merges consecutive user messages, because some models require alternating turns. */
function addUserParts(prompt: LanguageModelV3Prompt, parts: UserPart[]): void {
  const last = prompt.at(-1)!;
  if (last.role !== 'user') {
    if (parts.length) prompt.push({ role: 'user', content: parts });
    return;
  }
  for (const part of parts) {
    const before = last.content.at(-1);
    if (part.type === 'text' && before?.type === 'text') before.text += `\n\n${part.text}`;
    else last.content.push(part);
  }
}

async function userParts({ content }: UserMessage, model: Model): Promise<UserPart[]> {
  const text = content.flatMap(block => (block.type === 'text' ? [block.text] : [])).join('\n\n');
  const images = content.filter((block): block is ImageBlock => block.type === 'image');
  const parts = await Promise.all(images.map(image => imagePart(image, model)));
  return text.trim() ? [{ type: 'text', text }, ...parts] : parts;
}

/** This file marks an image that a provider refused. Sending it again would fail every later turn. */
const refusedMark = (image: ImageBlock) => `${image.path}.refused`;

export const isRefused = (image: ImageBlock) => existsSync(refusedMark(image));
export const markRefused = (image: ImageBlock) => writeFileSync(refusedMark(image), '');

async function imagePart(image: ImageBlock, model: Model): Promise<UserPart> {
  const line = (why: string) => ({ type: 'text' as const, text: `[Image ${image.name} at ${image.path}: ${why}]` });
  if (!model.seesImages) return line('this model cannot look at images');
  if (isRefused(image)) return line('the provider could not process it');
  const data = await readFile(image.path).catch(() => undefined);
  return data ? { type: 'file', mediaType: image.mimeType, data } : line('the file is gone');
}

/** Only the model that created thoughts and signatures can use them. */
function assistantParts(message: StoredAssistantMessage, model: Model, idOf: IdForm): AssistantPart[] {
  const own = message.model === model.ref;
  return message.content.flatMap((block): AssistantPart[] => {
    const providerOptions = own ? block.providerData : undefined;
    if (block.type === 'text') return block.text.trim() ? [{ type: 'text', text: block.text, providerOptions }] : [];
    if (block.type === 'thinking') return own ? [{ type: 'reasoning', text: block.thinking, providerOptions }] : [];
    const call = { toolCallId: idOf(block.id), toolName: block.name, input: block.arguments };
    return [{ type: 'tool-call', ...call, providerOptions: providerOptions && callSignature(providerOptions) }];
  });
}

/** One package expects the signature under a different name than it returns it. */
function callSignature(data: NonNullable<ProviderData['providerData']>): typeof data {
  const signature = data.openaiCompatible;
  return signature ? { google: signature } : data;
}

function resultsFrom(messages: readonly StoredMessage[], from: number): ToolResultMessage[] {
  let end = from;
  while (messages[end]?.role === 'toolResult') end++;
  return messages.slice(from, end) as ToolResultMessage[];
}

async function resultParts(results: ToolResultMessage[], model: Model, idOf: IdForm) {
  const imagesAside: UserPart[] = [];
  const content: ResultPart[] = [];
  for (const result of results) {
    const texts = result.content.flatMap(block => (block.type === 'text' ? [block.text] : []));
    const blocks = result.content.filter((block): block is ImageBlock => block.type === 'image');
    const images = await Promise.all(blocks.map(image => imagePart(image, model)));
    const said = texts.join('\n');
    const text = said.trim() ? said : images.length ? 'See the image.' : '(no output)';
    const inside = images.length > 0 && IMAGES_IN_RESULTS.has(model.api);
    if (images.length && !inside) {
      const names = blocks.map(({ name }) => name).join(', ');
      imagesAside.push({ type: 'text', text: `[From ${result.toolName}: ${names}]` }, ...images);
    }
    content.push({
      type: 'tool-result',
      toolCallId: idOf(result.toolCallId),
      toolName: result.toolName,
      output: inside
        ? { type: 'content', value: [{ type: 'text', text }, ...images.map(toResultValue)] }
        : { type: result.isError ? 'error-text' : 'text', value: text },
    });
  }
  return { content, imagesAside };
}

function toResultValue(part: UserPart) {
  if (part.type === 'text') return { type: 'text' as const, text: part.text };
  const data = Buffer.from(part.data as Uint8Array).toString('base64');
  return { type: 'image-data' as const, data, mediaType: part.mediaType };
}
