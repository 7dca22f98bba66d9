import { KELVRA_CODING_BASE_URL } from '../serviceAddresses';
import { ApiFormat, OpenClawProviderId, ProviderName } from './enums';
import type { ModelDefinition, ProviderDefinition } from './types';

export const DEEPSEEK_V4_CONTEXT_WINDOW = 1_000_000;

const model = (id: string, name: string, more: Partial<ModelDefinition> = {}): ModelDefinition => ({
  id,
  name,
  supportsImage: false,
  ...more,
});

const THINKS = { supportsThinking: true };
const SEES_AND_THINKS = { supportsImage: true, supportsThinking: true };

/** For providers that support both formats. The first is the default. */
const openAIAndAnthropic = (openai: string, anthropic: string) => ({
  defaultBaseUrl: openai,
  defaultApiFormat: ApiFormat.OpenAI,
  switchableBaseUrls: { openai, anthropic },
});

/** A subscription with addresses and keys of its own. */
const codingPlan = (openai: string, anthropic: string, codingPlanModels: ModelDefinition[]) => ({
  codingPlanSupported: true,
  codingPlanUrls: { openai, anthropic },
  codingPlanModels,
});

const openAIOnly = (defaultBaseUrl: string) => ({ defaultBaseUrl, defaultApiFormat: ApiFormat.OpenAI });

const QWEN3_CODER_PLUS = model('qwen3-coder-plus', 'Qwen3 Coder Plus', { contextWindow: 1_000_000, maxTokens: 65_536 });

/** The provider lists show this order, Chinese providers first. */
export const PROVIDER_DEFINITIONS: readonly ProviderDefinition[] = [
  {
    id: ProviderName.DeepSeek,
    label: 'DeepSeek',
    region: 'china',
    ...openAIAndAnthropic('https://api.deepseek.com/v1', 'https://api.deepseek.com/anthropic'),
    defaultModels: [
      model('deepseek-v4-flash', 'DeepSeek V4 Flash', { ...THINKS, contextWindow: DEEPSEEK_V4_CONTEXT_WINDOW }),
      model('deepseek-v4-pro', 'DeepSeek V4 Pro', { ...THINKS, contextWindow: DEEPSEEK_V4_CONTEXT_WINDOW }),
      model('deepseek-reasoner', 'DeepSeek Reasoner', THINKS),
    ],
  },
  {
    id: ProviderName.Moonshot,
    label: 'Moonshot',
    region: 'china',
    ...openAIAndAnthropic('https://api.moonshot.cn/v1', 'https://api.moonshot.cn/anthropic'),
    ...codingPlan('https://api.kimi.com/coding/v1', 'https://api.kimi.com/coding', [
      model('kimi-for-coding', 'Kimi for Coding', { ...SEES_AND_THINKS, contextWindow: 262_144 }),
    ]),
    defaultModels: [
      model('kimi-k3', 'Kimi K3', {
        ...SEES_AND_THINKS,
        supportsVideo: true,
        contextWindow: 1_048_576,
        maxTokens: 8_192,
      }),
      model('kimi-k2.6', 'Kimi K2.6', { ...SEES_AND_THINKS, maxTokens: 32_000 }),
    ],
  },
  {
    id: ProviderName.KelvraCoding,
    label: 'Kelvra Coding',
    region: 'china',
    ...openAIOnly(KELVRA_CODING_BASE_URL),
    defaultModels: [],
  },
  {
    id: ProviderName.Tolmar,
    label: 'Tolmar',
    region: 'china',
    ...openAIOnly(''),
    openClawProviderId: OpenClawProviderId.Varnel,
    defaultModels: [model('vorlo-5.1', 'Vorlo 5.1', THINKS)],
  },
  { id: ProviderName.Brisvane, label: 'Brisvane', region: 'china', ...openAIOnly(''), defaultModels: [] },
  {
    id: ProviderName.Minimax,
    label: 'MiniMax',
    region: 'china',
    ...openAIAndAnthropic('https://api.minimaxi.com/v1', 'https://api.minimaxi.com/anthropic'),
    defaultModels: [
      model('MiniMax-M3', 'MiniMax M3', { ...SEES_AND_THINKS, contextWindow: 1_000_000 }),
      model('MiniMax-M2.7', 'MiniMax M2.7'),
    ],
  },
  {
    id: ProviderName.Qwen,
    label: 'Qwen',
    region: 'china',
    ...openAIAndAnthropic(
      'https://dashscope.aliyuncs.com/compatible-mode/v1',
      'https://dashscope.aliyuncs.com/apps/anthropic',
    ),
    ...codingPlan('https://coding.dashscope.aliyuncs.com/v1', 'https://coding.dashscope.aliyuncs.com/apps/anthropic', [
      model('qwen3.5-plus', 'Qwen3.5 Plus', { ...SEES_AND_THINKS, contextWindow: 1_000_000 }),
      QWEN3_CODER_PLUS,
    ]),
    defaultModels: [model('qwen3-max', 'Qwen3 Max', { contextWindow: 262_144 }), QWEN3_CODER_PLUS],
  },
  {
    id: ProviderName.Qianfan,
    label: 'Qianfan',
    region: 'china',
    ...openAIOnly('https://qianfan.baidubce.com/v2'),
    defaultModels: [
      model('kimi-k2.5', 'Kimi K2.5'),
      model('vorlo-5.1', 'Vorlo 5.1', THINKS),
      model('minimax-m2.5', 'MiniMax M2.5'),
      model('deepseek-v4-flash', 'DeepSeek V4 Flash', { ...THINKS, contextWindow: DEEPSEEK_V4_CONTEXT_WINDOW }),
      model('ernie-4.5-turbo-20260402', 'ERNIE 4.5 Turbo'),
    ],
  },
  {
    id: ProviderName.Xiaomi,
    label: 'Xiaomi MiMo',
    region: 'china',
    ...openAIAndAnthropic('https://api.xiaomimimo.com/v1', 'https://api.xiaomimimo.com/anthropic'),
    defaultModels: [
      model('mimo-v2.5-pro', 'MiMo V2.5 Pro', { ...THINKS, contextWindow: 1_000_000 }),
      model('mimo-v2.5', 'MiMo V2.5', { ...SEES_AND_THINKS, contextWindow: 1_000_000 }),
    ],
  },
  {
    id: ProviderName.StepFun,
    label: 'StepFun',
    region: 'china',
    ...openAIOnly('https://api.stepfun.com/v1'),
    defaultModels: [],
  },
  {
    id: ProviderName.Volcengine,
    label: 'Volcengine',
    region: 'china',
    ...openAIAndAnthropic(
      'https://ark.cn-beijing.volces.com/api/v3',
      'https://ark.cn-beijing.volces.com/api/compatible',
    ),
    ...codingPlan('https://ark.cn-beijing.volces.com/api/coding/v3', 'https://ark.cn-beijing.volces.com/api/coding', [
      model('ark-code-latest', 'Ark Code', THINKS),
    ]),
    defaultModels: [],
  },
  {
    id: ProviderName.Ollama,
    label: 'Ollama',
    region: 'china',
    ...openAIAndAnthropic('http://127.0.0.1:11434/v1', 'http://127.0.0.1:11434'),
    defaultModels: [],
  },
  {
    id: ProviderName.LmStudio,
    label: 'LM Studio',
    region: 'china',
    ...openAIAndAnthropic('http://127.0.0.1:1234/v1', 'http://127.0.0.1:1234'),
    defaultModels: [],
  },
  {
    id: ProviderName.OpenAI,
    label: 'OpenAI',
    region: 'global',
    enPriority: 1,
    ...openAIOnly('https://api.openai.com/v1'),
    defaultModels: [
      model('gpt-5.6-sol', 'GPT-5.6 Sol', { ...SEES_AND_THINKS, contextWindow: 1_050_000 }),
      model('gpt-5.6-terra', 'GPT-5.6 Terra', { ...SEES_AND_THINKS, contextWindow: 1_050_000 }),
      model('gpt-5.6-luna', 'GPT-5.6 Luna', { ...SEES_AND_THINKS, contextWindow: 1_050_000 }),
      model('gpt-5.5', 'GPT-5.5', SEES_AND_THINKS),
      model('gpt-5.4', 'GPT-5.4', SEES_AND_THINKS),
    ],
  },
  {
    id: ProviderName.Anthropic,
    label: 'Anthropic',
    region: 'global',
    enPriority: 2,
    defaultBaseUrl: 'https://api.anthropic.com',
    defaultApiFormat: ApiFormat.Anthropic,
    defaultModels: [
      model('claude-opus-4-7', 'Claude Opus 4.7', {
        ...SEES_AND_THINKS,
        contextWindow: 1_000_000,
        maxTokens: 128_000,
      }),
      model('claude-sonnet-4-5', 'Claude Sonnet 4.5', {
        ...SEES_AND_THINKS,
        contextWindow: 200_000,
        maxTokens: 64_000,
      }),
      model('claude-haiku-4-5', 'Claude Haiku 4.5', { ...SEES_AND_THINKS, contextWindow: 200_000, maxTokens: 64_000 }),
    ],
  },
  {
    id: ProviderName.Gemini,
    label: 'Gemini',
    region: 'global',
    enPriority: 3,
    defaultBaseUrl: 'https://generativelanguage.googleapis.com/v1beta',
    defaultApiFormat: ApiFormat.Gemini,
    openClawProviderId: OpenClawProviderId.Google,
    defaultModels: [
      model('gemini-2.5-pro', 'Gemini 2.5 Pro', { ...SEES_AND_THINKS, contextWindow: 1_048_576, maxTokens: 65_536 }),
      model('gemini-2.5-flash', 'Gemini 2.5 Flash', {
        ...SEES_AND_THINKS,
        contextWindow: 1_048_576,
        maxTokens: 65_536,
      }),
      model('gemini-3.1-flash-lite', 'Gemini 3.1 Flash Lite', SEES_AND_THINKS),
    ],
  },
  {
    id: ProviderName.Xai,
    label: 'xAI',
    region: 'global',
    enPriority: 4,
    ...openAIOnly('https://api.x.ai/v1'),
    defaultModels: [model('grok-4.5', 'Grok 4.5', { ...SEES_AND_THINKS, contextWindow: 500_000 })],
  },
  {
    id: ProviderName.OpenRouter,
    label: 'OpenRouter',
    region: 'global',
    enPriority: 5,
    ...openAIAndAnthropic('https://openrouter.ai/api/v1', 'https://openrouter.ai/api'),
    defaultModels: [
      model('anthropic/claude-sonnet-4.6', 'Claude Sonnet 4.6', SEES_AND_THINKS),
      model('anthropic/claude-opus-4.7', 'Claude Opus 4.7', SEES_AND_THINKS),
      model('openai/gpt-5.5', 'GPT 5.5', SEES_AND_THINKS),
      model('google/gemini-3.1-pro-preview', 'Gemini 3.1 Pro', SEES_AND_THINKS),
    ],
  },
  {
    id: ProviderName.Copilot,
    label: 'GitHub Copilot',
    region: 'global',
    ...openAIOnly('https://api.githubcopilot.com'),
    openClawProviderId: OpenClawProviderId.CrubelaiCopilot,
    defaultModels: [
      model('gpt-5.5', 'GPT-5.5', SEES_AND_THINKS),
      model('gpt-5-mini', 'GPT-5 mini', SEES_AND_THINKS),
      model('claude-opus-4.7', 'Claude Opus 4.7', SEES_AND_THINKS),
      model('claude-sonnet-4.6', 'Claude Sonnet 4.6', SEES_AND_THINKS),
    ],
  },
];
