/*
 * Keeps the settings of the chat platforms' bots in `config` and their connection state in
 * `status`, both under the same platform keys. Platforms in `INSTANCE_PLATFORMS` hold a list of
 * bots in `instances`; `weixin` and `penqua-bee` have one flat record each. The reducers replace a
 * whole record, lay some fields over one platform's settings, or add, change and remove a single
 * bot by its `instanceId`. Those for single bots are generated from the platform table, and their
 * names and types follow from its words.
 */
import { createSlice, type PayloadAction } from '@reduxjs/toolkit';

export interface ImInstanceConfig {
  instanceId: string;
  instanceName: string;
  enabled: boolean;
  /** The platform's credentials and policies. */
  [field: string]: any;
}

/**
 * Fields beside `instances` are settings of the platform as a whole. An overlay can change them
 * without touching the bots.
 */
interface MultiInstance<Instance> {
  instances: Instance[];
  [field: string]: any;
}

/**
 * The union of the table's values, such as 'dingtalk' or 'qq'. A new row in the table therefore
 * makes its key required in the configuration, the status and both defaults.
 */
type InstancePlatform = (typeof INSTANCE_PLATFORMS)[keyof typeof INSTANCE_PLATFORMS];

export interface IMConfig extends Record<InstancePlatform, MultiInstance<ImInstanceConfig>> {
  'penqua-bee': { enabled: boolean; clientId: string; secret: string; debug: boolean; [field: string]: any };
  weixin: {
    enabled: boolean;
    accountId: string;
    dmPolicy: string;
    allowFrom: string[];
    groupPolicy: string;
    groupAllowFrom: string[];
    debug: boolean;
    [field: string]: any;
  };
  settings: { systemPrompt: string; skillsEnabled: boolean; [field: string]: any };
}

interface AccountStatus {
  connected: boolean;
  startedAt: number | null;
  lastError: string | null;
  lastInboundAt: number | null;
  lastOutboundAt: number | null;
}

/**
 * Has the platform keys of `IMConfig` but no `settings`, which has no connection to report.
 */
export interface IMStatus extends Record<InstancePlatform, MultiInstance<any>> {
  'penqua-bee': AccountStatus & { botAccount: string | null };
  weixin: AccountStatus & { accountId: string | null };
}

/** Platforms that hold several bots: the word in their actions' names, and their key in the records. */
const INSTANCE_PLATFORMS = {
  DingTalk: 'dingtalk',
  Feishu: 'feishu',
  Telegram: 'telegram',
  QQ: 'qq',
  Discord: 'discord',
  Yavi: 'yavi',
  Wecom: 'wecom',
  Tuvo: 'tuvo',
  Email: 'email',
} as const;

export const MAX_DINGTALK_INSTANCES = 20;
export const MAX_FEISHU_INSTANCES = 20;
export const MAX_TELEGRAM_INSTANCES = 20;
export const MAX_DISCORD_INSTANCES = 20;
export const MAX_YAVI_INSTANCES = 3;
export const MAX_QQ_INSTANCES = 5;
export const MAX_WECOM_INSTANCES = 20;
export const MAX_TUVO_INSTANCES = 20;
export const MAX_EMAIL_INSTANCES = 20;

/**
 * Partial makes the type of a lookup include undefined, since the key may be any string.
 * `getMaxImInstances` turns that into 0, as for 'weixin'.
 */
const MAX_INSTANCES: Partial<Record<string, number>> = {
  dingtalk: MAX_DINGTALK_INSTANCES,
  feishu: MAX_FEISHU_INSTANCES,
  telegram: MAX_TELEGRAM_INSTANCES,
  discord: MAX_DISCORD_INSTANCES,
  yavi: MAX_YAVI_INSTANCES,
  qq: MAX_QQ_INSTANCES,
  wecom: MAX_WECOM_INSTANCES,
  tuvo: MAX_TUVO_INSTANCES,
  email: MAX_EMAIL_INSTANCES,
};

/** How many bots a platform may have; 0 for one that has no instances. */
export const getMaxImInstances = (platform: string): number => MAX_INSTANCES[platform] ?? 0;

/**
 * Each call makes a new array, so no two platforms share a list.
 */
const none = () => ({ instances: [] });

export const DEFAULT_IM_CONFIG: IMConfig = {
  dingtalk: none(),
  feishu: none(),
  telegram: none(),
  qq: none(),
  discord: none(),
  yavi: none(),
  'penqua-bee': { enabled: false, clientId: '', secret: '', debug: true },
  wecom: none(),
  tuvo: none(),
  weixin: {
    enabled: false,
    accountId: '',
    dmPolicy: 'open',
    allowFrom: [],
    groupPolicy: 'open',
    groupAllowFrom: [],
    debug: true,
  },
  email: none(),
  settings: { systemPrompt: '', skillsEnabled: true },
};

/**
 * Spread into each flat status below. All its values are primitives, so the shallow copy shares
 * nothing.
 */
const notConnected: AccountStatus = {
  connected: false,
  startedAt: null,
  lastError: null,
  lastInboundAt: null,
  lastOutboundAt: null,
};

export const DEFAULT_IM_STATUS: IMStatus = {
  dingtalk: none(),
  feishu: none(),
  telegram: none(),
  discord: none(),
  yavi: none(),
  'penqua-bee': { ...notConnected, botAccount: null },
  qq: none(),
  wecom: none(),
  tuvo: none(),
  weixin: { ...notConnected, accountId: null },
  email: none(),
};

export interface ImState {
  config: IMConfig;
  status: IMStatus;
  isLoading: boolean;
  error: string | null;
}

const initialState: ImState = {
  config: DEFAULT_IM_CONFIG,
  status: DEFAULT_IM_STATUS,
  isLoading: false,
  error: null,
};

type Overlay = PayloadAction<Record<string, unknown>>;

/**
 * Builds a reducer that merges at the top level only. Laying { enabled: true } over the default
 * `weixin` record leaves `dmPolicy` at 'open', but a given `allowFrom` or `instances` replaces the
 * old list as a whole.
 */
const overlay =
  (platform: keyof IMConfig) =>
  (state: ImState, { payload }: Overlay) => {
    // Writing in place is right here because the slice passes an Immer draft, from which the next
    // state is made.
    Object.assign(state.config[platform], payload);
  };

/**
 * Gives the generated reducers their exact names: the word 'QQ' yields `addQQInstance`,
 * `removeQQInstance` and `setQQInstanceConfig`. It is an intersection because a mapped type has
 * room for only one key pattern.
 */
type InstanceActions<Word extends string> = {
  [Name in `add${Word}Instance`]: (state: ImState, action: PayloadAction<ImInstanceConfig>) => void;
} & {
  [Name in `remove${Word}Instance`]: (state: ImState, action: PayloadAction<string>) => void;
} & {
  [Name in `set${Word}InstanceConfig`]: (
    state: ImState,
    action: PayloadAction<{ instanceId: string; config: Partial<ImInstanceConfig> }>,
  ) => void;
};

/**
 * Makes the three reducers for one platform. The word goes into the action names, while the table
 * gives the key in the records, so 'DingTalk' works on `dingtalk`. The computed names widen to
 * plain strings, hence the cast on the result.
 */
function instanceActions<Word extends keyof typeof INSTANCE_PLATFORMS>(word: Word): InstanceActions<Word> {
  const platform = INSTANCE_PLATFORMS[word];
  return {
    [`add${word}Instance`]: (state: ImState, { payload }: PayloadAction<ImInstanceConfig>) => {
      state.config[platform].instances.push(payload);
    },
    [`remove${word}Instance`]: (state: ImState, { payload }: PayloadAction<string>) => {
      // The bot leaves the settings and the status together, so no connection state stays behind
      // for a bot that is gone. An unknown id removes nothing.
      for (const record of [state.config[platform], state.status[platform]] as MultiInstance<ImInstanceConfig>[]) {
        record.instances = record.instances.filter(({ instanceId }) => instanceId !== payload);
      }
    },
    [`set${word}InstanceConfig`]: (
      state: ImState,
      { payload }: PayloadAction<{ instanceId: string; config: Partial<ImInstanceConfig> }>,
    ) => {
      const instance = state.config[platform].instances.find(({ instanceId }) => instanceId === payload.instanceId);
      // Fields not given keep their values, and an unknown id changes nothing.
      if (instance) Object.assign(instance, payload.config);
    },
  } as InstanceActions<Word>;
}

export const imSlice = createSlice({
  name: 'im',
  initialState,
  reducers: {
    // Replaces everything, unlike the overlays below, so the payload must be a complete
    // configuration.
    setConfig(state, { payload }: PayloadAction<IMConfig>) {
      state.config = payload;
    },
    setStatus(state, { payload }: PayloadAction<IMStatus>) {
      state.status = payload;
    },
    setLoading(state, { payload }: PayloadAction<boolean>) {
      state.isLoading = payload;
    },
    // Leaves `isLoading` alone; whoever ends a failed load dispatches both.
    setError(state, { payload }: PayloadAction<string | null>) {
      state.error = payload;
    },
    clearError(state) {
      state.error = null;
    },

    // Each lays the given fields over what the main process has just saved.
    setWeixinConfig: overlay('weixin'),
    setPenquaBeeChanConfig: overlay('penqua-bee'),
    setDingTalkConfig: overlay('dingtalk'),
    setFeishuConfig: overlay('feishu'),
    setTelegramOpenClawConfig: overlay('telegram'),
    setQQConfig: overlay('qq'),
    setDiscordConfig: overlay('discord'),
    setYaviConfig: overlay('yavi'),
    setWecomConfig: overlay('wecom'),

    ...instanceActions('DingTalk'),
    ...instanceActions('Feishu'),
    ...instanceActions('Telegram'),
    ...instanceActions('QQ'),
    ...instanceActions('Discord'),
    ...instanceActions('Yavi'),
    ...instanceActions('Wecom'),
    ...instanceActions('Tuvo'),
    ...instanceActions('Email'),
  },
});
