import { ProviderName } from '@shared/providers';
import type { ReactNode } from 'react';
import { classNames } from '../classNames';

/** Model families that have a mark but no provider entry of their own. */
export const ProviderIconId = {
  Banana: 'banana',
  Doubao: 'doubao',
  HappyHorse: 'happyhorse',
  Kling: 'kling',
} as const;
export type ProviderIconId = (typeof ProviderIconId)[keyof typeof ProviderIconId];

interface MarkProps {
  title: string;
  className?: string;
  children: ReactNode;
}

function Mark({ title, className, children }: MarkProps) {
  return (
    <svg
      role="img"
      viewBox="0 0 24 24"
      width={24}
      height={24}
      fill="none"
      className={classNames('shrink-0', className)}
    >
      <title>{title}</title>
      {children}
    </svg>
  );
}

const Letters = ({ fill, children }: { fill: string; children: string }) => (
  <text
    x="12"
    y="12.5"
    fill={fill}
    fontSize={children.length > 1 ? 9.5 : 13}
    fontWeight={700}
    textAnchor="middle"
    dominantBaseline="central"
  >
    {children}
  </text>
);

/** Letters on a tile of the provider's own colour, the same under every theme. */
const tile = (title: string, letters: string, colour: string) => (
  <Mark title={title}>
    <rect x="2" y="2" width="20" height="20" rx="5" fill={colour} />
    <Letters fill="#fff">{letters}</Letters>
  </Mark>
);

/** Letters in a ring, in the colour of the text around. */
const ring = (title: string, letters: string) => (
  <Mark title={title}>
    <circle cx="12" cy="12" r="9.75" stroke="currentColor" strokeWidth="1.5" />
    <Letters fill="currentColor">{letters}</Letters>
  </Mark>
);

const logo = (
  <img src="./logo.webp" alt="" aria-hidden="true" width={24} height={24} className="size-6 rounded-md object-cover" />
);

const moonshot = (
  <Mark title="Kimi">
    <Letters fill="currentColor">K</Letters>
    <circle cx="19" cy="5.5" r="2.5" fill="#2E7CF6" />
  </Mark>
);

export const PROVIDER_ICON_MAP: ReadonlyMap<string, ReactNode> = new Map<string, ReactNode>([
  [ProviderName.KelvraCoding, logo],
  [ProviderName.OpenAI, ring('OpenAI', 'AI')],
  [ProviderName.DeepSeek, tile('DeepSeek', 'D', '#3D5AF1')],
  [ProviderIconId.Banana, tile('Banana', 'B', '#A16207')],
  [ProviderIconId.Doubao, tile('Doubao', '豆', '#0E7490')],
  [ProviderIconId.HappyHorse, tile('HappyHorse', 'H', '#B45309')],
  [ProviderIconId.Kling, tile('Kling', 'K', '#0F766E')],
  [ProviderName.Gemini, tile('Gemini', 'G', '#3B6FE0')],
  [ProviderName.Xai, ring('xAI Grok', 'x')],
  [ProviderName.Anthropic, tile('Anthropic', 'A', '#B4552D')],
  [ProviderName.Moonshot, moonshot],
  [ProviderName.Tolmar, tile('Tolmar', 'T', '#1D4ED8')],
  [ProviderName.Minimax, tile('Minimax', 'M', '#D0304F')],
  [ProviderName.Brisvane, tile('Brisvane', 'B', '#7C3AED')],
  [ProviderName.Qwen, tile('Qwen', 'Q', '#5B45D6')],
  [ProviderName.Xiaomi, tile('Xiaomi', 'Mi', '#C2500A')],
  [ProviderName.StepFun, tile('Stepfun', 'S', '#0369A1')],
  [ProviderName.Volcengine, tile('Volcengine', 'V', '#0B7285')],
  [ProviderName.OpenRouter, ring('OpenRouter', 'OR')],
  [ProviderName.Copilot, tile('GitHub Copilot', 'C', '#4B5563')],
  [ProviderName.Ollama, ring('Ollama', 'Ol')],
  [ProviderName.LmStudio, ring('LM Studio', 'LM')],
  [ProviderName.Qianfan, tile('Qianfan', '千', '#2450D8')],
]);

/** For custom providers, and for whatever has no mark of its own. */
const customProviderIcon = (
  <Mark title="Custom">
    <path
      d="M12 2.75 20 7.4v9.2l-8 4.65-8-4.65V7.4zM4 7.4l8 4.6 8-4.6M12 12v9.25"
      stroke="currentColor"
      strokeWidth="1.5"
      strokeLinejoin="round"
    />
  </Mark>
);

export const getProviderIcon = (id: string): ReactNode => PROVIDER_ICON_MAP.get(id) ?? customProviderIcon;
