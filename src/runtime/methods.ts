import { statSync } from 'node:fs';
import { isRecord } from '@shared/json';
import type { AnswerOf, ChatAttachment, GatewayMethod } from '@shared/runtime';
import { absolute } from './config/agent';
import type { Runs } from './run/Runs';
import type { Client } from './server/clients';
import {
  isText,
  optionalCount,
  optionalFlag,
  optionalList,
  optionalText,
  type Params,
  requiredText,
} from './server/params';
import type { Methods } from './server/server';
import type { Services } from './services';

type Table = {
  [Method in GatewayMethod]?: (params: Params, client: Client) => AnswerOf<Method> | Promise<AnswerOf<Method>>;
};

export function gatewayMethods({ config, sessions }: Services, runs: Runs): Methods {
  const table: Table = {
    'config.get': () => ({ hash: config.hash }),
    'config.set': params => {
      config.set(requiredText(params, 'raw'), optionalText(params, 'baseHash'));
      return { hash: config.hash };
    },
    'chat.send': async params => ({ runId: await runs.start(chatRequest(params)) }),
    'chat.abort': async params => {
      const runIds = await runs.stop(requiredText(params, 'sessionKey'), optionalText(params, 'runId'));
      return { aborted: runIds.length > 0, runIds };
    },
    'chat.history': params => {
      const key = requiredText(params, 'sessionKey');
      const limit = optionalCount(params, 'limit') ?? 50;
      return { messages: sessions.find(key) ? sessions.transcript(key).history(limit) : [] };
    },
    'sessions.subscribe': (_params, client) => {
      client.subscribed = true;
      return { subscribed: true };
    },
  };
  return table as Methods;
}

const isAttachment = (value: unknown): value is ChatAttachment =>
  isRecord(value) && isText(value.name) && isText(value.mimeType) && isText(value.data);

function chatRequest(params: Params) {
  const message = optionalText(params, 'message') ?? '';
  const attachments = optionalList(params, 'attachments', isAttachment) ?? [];
  const cwd = optionalText(params, 'cwd');
  if (message.includes('\0')) throw new Error('message must not hold a NUL character');
  if (!message.trim() && attachments.length === 0) throw new Error('message must not be empty');
  if (cwd && !statSync(absolute(cwd), { throwIfNoEntry: false })?.isDirectory()) {
    throw new Error(`cwd is not a directory: ${cwd}`);
  }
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
