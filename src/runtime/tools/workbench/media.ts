/*
 * Offers tools for images, videos and skins that do no work here but hand each call to the
 * workbench. `declarations` holds what differs between them, and `createMediaTools` gives them all
 * the same `run`: make the file paths absolute, post the call, and reduce the answer to a tool
 * result in `resultOf`. The arguments aren't checked against the schema here, and errors of the
 * request itself go on to the caller.
 */
import { resolve } from 'node:path';
import { RuntimeTool } from '@shared/runtime';
import { failure } from '../results';
import type { Tool, ToolContent, ToolResult } from '../types';
import { type Callback, callWorkbench } from './callback';

/**
 * Applies only if the callback has no `timeoutMs` of its own.
 */
const TIMEOUT_MS = 150_000;

const text = { type: 'string' };
const file = { type: 'string', description: 'Path or URL' };
const files = { type: 'array', items: text, description: 'Paths or URLs' };

/** Starts a task, or asks for its state. */
const task = {
  action: { type: 'string', enum: ['generate', 'status'], description: 'generate if not given' },
  taskId: { type: 'string', description: 'For status' },
  prompt: text,
  model: { type: 'string', description: 'Only if the user named one' },
};

/**
 * The image and video tools require nothing, because the same schema serves to generate, with a
 * prompt, and to ask for a state, with a `taskId`. The skin tool has its own set of actions and
 * therefore doesn't include `task`.
 */
const declarations = [
  {
    name: RuntimeTool.ImageGenerate,
    description: 'Makes images from a prompt, or from images and a prompt, and saves them in the working directory.',
    properties: {
      ...task,
      images: files,
      aspectRatio: { type: 'string', description: '"16:9"' },
      resolution: text,
      size: text,
      count: { type: 'integer', minimum: 1 },
    },
    required: [],
  },
  {
    name: RuntimeTool.VideoGenerate,
    description:
      'Makes a video from a prompt, with or without images. It takes minutes: the user sees it when it is ready, so do not wait with status calls.',
    properties: {
      ...task,
      firstFrame: file,
      lastFrame: file,
      referenceImages: files,
      videos: files,
      aspectRatio: { type: 'string', description: '"16:9"' },
      resolution: { type: 'string', description: '"720p"' },
      durationSeconds: { type: 'number' },
    },
    required: [],
  },
  {
    name: RuntimeTool.SkinManage,
    description:
      'Builds a skin for the workbench, only inside its skin designer: create_draft, then generate and register_asset the backdrop, then the emblem, then apply. deactivate returns to no skin.',
    properties: {
      action: { type: 'string', enum: ['create_draft', 'register_asset', 'status', 'apply', 'deactivate'] },
      skinId: text,
      name: text,
      baseThemeId: text,
      presentation: { type: 'object' },
      slot: { type: 'string', enum: ['workspace.backdrop', 'home.emblem'] },
      sourcePath: { type: 'string', description: 'The generated image' },
    },
    required: ['action'],
  },
];

/** Tools that the workbench executes. */
export function createMediaTools(callback: Callback): Tool[] {
  return declarations.map(({ name, description, properties, required }) => ({
    name,
    description,
    parameters: { type: 'object', properties, required },
    async run(input: Record<string, unknown>, { taskKey, toolCallId, cwd, stopped }) {
      // The workbench receives `taskKey` under the name `sessionKey`; `toolCallId` tells it which
      // call this is.
      const body = { tool: name, args: withAbsolutePaths(input, cwd), context: { sessionKey: taskKey, toolCallId } };
      const timeoutMs = callback.timeoutMs ?? TIMEOUT_MS;
      return resultOf(await callWorkbench(callback, 'x-crubel-media-secret', body, timeoutMs, stopped));
    },
  }));
}

/**
 * Has to name each property above that takes a file. One that is missing here would reach the
 * workbench as a relative path.
 */
const FILE_FIELDS = ['images', 'firstFrame', 'lastFrame', 'referenceImages', 'videos', 'sourcePath'];

/** Makes paths absolute, because the workbench has another working directory. */
export function withAbsolutePaths(input: Record<string, unknown>, cwd: string): Record<string, unknown> {
  const absolute = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(absolute);
    // The scheme needs at least two characters before the colon, so "https:" and "data:" stay as
    // they are, while a Windows drive such as "C:" is treated as a path. Empty strings and values
    // of other types pass unchanged.
    return typeof value === 'string' && value && !/^[a-z][a-z\d+.-]+:/i.test(value) ? resolve(cwd, value) : value;
  };
  // Only fields that are present are rewritten, so no undefined entries are added to the
  // arguments.
  const paths = FILE_FIELDS.filter(field => field in input).map(field => [field, absolute(input[field])]);
  return { ...input, ...Object.fromEntries(paths) };
}

function resultOf(answer: any): ToolResult {
  // Blocks other than text are dropped, and the remaining ones are rebuilt without extra fields.
  const content: ToolContent[] = (Array.isArray(answer?.content) ? answer.content : [])
    .filter((block: any) => block?.type === 'text' && typeof block.text === 'string')
    .map((block: any) => ({ type: 'text', text: block.text }));
  // This also covers an error answer without text, so the agent never gets an empty result.
  if (!content.length) return failure('The workbench gave no answer that can be read.');
  return { content, ...(answer.isError && { isError: true }), ...(answer.details && { details: answer.details }) };
}
