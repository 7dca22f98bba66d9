/*
 * Declares the channels through which IM bots are configured, started, tested and paired, with the
 * types of their arguments and answers. `instances` derives three members from a platform's name,
 * and `im` spreads them in beside its fixed members. Two smaller objects register bot
 * applications: `qrcode` returns a device code, which the caller then hands to `poll`.
 */
import { event, type RequestMember, request } from '../bridge/define';
import type { IpcResult } from '../bridge/result';

/**
 * The payload is an untyped record, so callers have to check its fields themselves.
 */
type Answer = IpcResult<Record<string, unknown>>;
type Config = Record<string, unknown>;
type SetConfigOptions = { syncGateway?: boolean };

/**
 * Each mapped type runs over a single name and gives one member: for `'QQ'` they are
 * `addQQInstance`, `deleteQQInstance` and `setQQInstanceConfig`. They are intersected because
 * their argument lists differ.
 */
type InstanceMembers<Platform extends string> = {
  [Name in `add${Platform}Instance`]: RequestMember<[name: string], Answer>;
} & {
  [Name in `delete${Platform}Instance`]: RequestMember<[instanceId: string], Answer>;
} & {
  [Name in `set${Platform}InstanceConfig`]: RequestMember<
    [instanceId: string, config: Config, options?: SetConfigOptions],
    Answer
  >;
};

/** Builds the members for a platform that supports several bots. */
function instances<Platform extends string>(platform: Platform): InstanceMembers<Platform> {
  // Only the channel is in lower case: `DingTalk` gives the member `addDingTalkInstance` on the
  // channel `im:dingtalk:instance:add`.
  const channel = `im:${platform.toLowerCase()}:instance`;
  // Keys computed from a template have the type string, so the cast is what gives the members
  // their names. The compiler does not compare these keys with `InstanceMembers`; change both
  // together.
  return {
    [`add${platform}Instance`]: request(`${channel}:add`),
    [`delete${platform}Instance`]: request(`${channel}:delete`),
    [`set${platform}InstanceConfig`]: request(`${channel}:config:set`),
  } as InstanceMembers<Platform>;
}

/**
 * In an object literal a later entry replaces an earlier one of the same name, so generated names
 * must differ from the fixed ones.
 */
export const im = {
  getConfig: request<[], Answer>('im:config:get'),
  setConfig: request<[config: Config, options?: SetConfigOptions], Answer>('im:config:set'),
  syncConfig: request<[], Answer>('im:config:sync'),
  getStatus: request<[], Answer>('im:status:get'),
  startGateway: request<[platform: string], Answer>('im:gateway:start'),
  stopGateway: request<[platform: string], Answer>('im:gateway:stop'),
  testGateway: request<[platform: string, config?: Config], Answer>('im:gateway:test'),
  getOpenClawConfigSchema: request<[], Answer>('im:openclaw:config-schema'),
  listPairingRequests: request<[platform: string], Answer>('im:pairing:list'),
  approvePairingCode: request<[platform: string, code: string], Answer>('im:pairing:approve'),
  rejectPairingRequest: request<[platform: string, code: string], Answer>('im:pairing:reject'),
  weixinQrLoginStart: request<[], Answer>('im:weixin:qr-login-start'),
  weixinQrLoginWait: request<[sessionKey: string], Answer>('im:weixin:qr-login-wait'),
  tuvoQrLoginStart: request<[], Answer>('im:tuvo:qr-login-start'),
  tuvoQrLoginPoll: request<[taskToken: string], Answer>('im:tuvo:qr-login-poll'),
  yaviQrLoginStart: request<[], Answer>('im:yavi:qr-login-start'),
  yaviQrLoginPoll: request<[uuid: string], Answer>('im:yavi:qr-login-poll'),
  ...instances('DingTalk'),
  ...instances('Discord'),
  ...instances('Email'),
  ...instances('Feishu'),
  ...instances('Yavi'),
  ...instances('Tuvo'),
  ...instances('QQ'),
  ...instances('Telegram'),
  ...instances('Wecom'),
  onStatusChange: event<Record<string, unknown>>('im:status:change'),
  onMessageReceived: event<Record<string, unknown>>('im:message:received'),
};

type InstallCode = { url: string; deviceCode: string };

/** Registers a bot application by scanning a QR code. */
export const dingtalk = {
  install: {
    qrcode: request<[], InstallCode>('dingtalk:install:qrcode'),
    poll: request<[deviceCode: string], Record<string, unknown>>('dingtalk:install:poll'),
  },
};

/**
 * `isLark` is given only when the code is requested. The poll identifies the registration by its
 * device code alone.
 */
export const feishu = {
  install: {
    qrcode: request<[isLark: boolean], InstallCode>('feishu:install:qrcode'),
    poll: request<[deviceCode: string], Record<string, unknown>>('feishu:install:poll'),
  },
};
