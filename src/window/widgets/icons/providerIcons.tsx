/*
 * Maps the id of a provider or model maker to a small logo. Small factories, tile and ring, put
 * one or two letters into a shared SVG shell and yield components; these are rendered into
 * elements once, when the module loads, and stored in a map. A lookup therefore returns a finished
 * element that takes no class name, and an id without an entry gets the cube for custom providers.
 */
import { ProviderName } from '@shared/providers';
import type { ReactNode } from 'react';
import { classNames } from '../classNames';
import type { Glyph } from './outlineGlyph';

/** Logos of model makers that are not providers here. */
export const ProviderIconId = {
  Banana: 'banana',
  Doubao: 'doubao',
  HappyHorse: 'happyhorse',
  Kling: 'kling',
} as const;
/**
 * The type shares its name with the object above and is the union of its values, such as 'banana'
 * or 'kling', not of its keys.
 */
export type ProviderIconId = (typeof ProviderIconId)[keyof typeof ProviderIconId];

interface MarkProps {
  title: string;
  className?: string;
  children: ReactNode;
}

/**
 * The title element gives the image its accessible name. Width and height are only defaults,
 * because a size class in className wins over SVG attributes. The fill of "none" is inherited, so
 * a shape without a fill of its own, such as the circle of a ring, shows just its stroke.
 */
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

/**
 * Two letters need a smaller size to fit: "AI" is drawn at 9.5 and "K" at 13. The length counts
 * UTF-16 units, and the Chinese characters used below count as one each, so they get the large
 * size.
 */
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
const tile =
  (title: string, letters: string, colour: string): Glyph =>
  ({ className }) => (
    <Mark title={title} className={className}>
      <rect x="2" y="2" width="20" height="20" rx="5" fill={colour} />
      <Letters fill="#fff">{letters}</Letters>
    </Mark>
  );

/** Letters in a ring, in the colour of the text around. */
const ring =
  (title: string, letters: string): Glyph =>
  ({ className }) => (
    <Mark title={title} className={className}>
      <circle cx="12" cy="12" r="9.75" stroke="currentColor" strokeWidth="1.5" />
      <Letters fill="currentColor">{letters}</Letters>
    </Mark>
  );

const OpenAIIcon = ring('OpenAI', 'AI');
const DeepSeekIcon = tile('DeepSeek', 'D', '#3D5AF1');
const BananaIcon = tile('Banana', 'B', '#A16207');
const DoubaoIcon = tile('Doubao', '豆', '#0E7490');
const HappyHorseIcon = tile('HappyHorse', 'H', '#B45309');
const KlingIcon = tile('Kling', 'K', '#0F766E');
const GeminiIcon = tile('Gemini', 'G', '#3B6FE0');
const XaiIcon = ring('xAI Grok', 'x');
const AnthropicIcon = tile('Anthropic', 'A', '#B4552D');
const TolmarIcon = tile('Tolmar', 'T', '#1D4ED8');
const MiniMaxIcon = tile('Minimax', 'M', '#D0304F');
const BrisvaneIcon = tile('Brisvane', 'B', '#7C3AED');
const QwenIcon = tile('Qwen', 'Q', '#5B45D6');
const XiaomiIcon = tile('Xiaomi', 'Mi', '#C2500A');
const StepfunIcon = tile('Stepfun', 'S', '#0369A1');
const VolcengineIcon = tile('Volcengine', 'V', '#0B7285');
const OpenRouterIcon = ring('OpenRouter', 'OR');
const GitHubCopilotIcon = tile('GitHub Copilot', 'C', '#4B5563');
const OllamaIcon = ring('Ollama', 'Ol');
const LmStudioIcon = ring('LM Studio', 'LM');
const QianfanIcon = tile('Qianfan', '千', '#2450D8');

/**
 * Has neither tile nor ring: the letter follows the text colour, while the dot keeps its blue
 * under every theme.
 */
const MoonshotIcon: Glyph = ({ className }) => (
  <Mark title="Kimi" className={className}>
    <Letters fill="currentColor">K</Letters>
    <circle cx="19" cy="5.5" r="2.5" fill="#2E7CF6" />
  </Mark>
);

/** For custom providers, and for whatever has no mark of its own. */
const CustomProviderIcon: Glyph = ({ className }) => (
  <Mark title="Custom" className={className}>
    <path
      d="M12 2.75 20 7.4v9.2l-8 4.65-8-4.65V7.4zM4 7.4l8 4.6 8-4.6M12 12v9.25"
      stroke="currentColor"
      strokeWidth="1.5"
      strokeLinejoin="round"
    />
  </Mark>
);

/**
 * Unlike the SVG marks, this image is hidden from screen readers, so the name has to stand in text
 * beside it.
 */
const logo = (
  <img src="/logo.webp" alt="" aria-hidden="true" width={24} height={24} className="size-6 rounded-md object-cover" />
);

/**
 * Keys come from two sets of ids. Their values must not overlap, since a later entry would
 * silently replace an earlier one. React elements are immutable, so the same one can be shown in
 * many places at once.
 */
export const PROVIDER_ICON_MAP: ReadonlyMap<string, ReactNode> = new Map<string, ReactNode>([
  [ProviderName.KelvraCoding, logo],
  [ProviderName.OpenAI, <OpenAIIcon />],
  [ProviderName.DeepSeek, <DeepSeekIcon />],
  [ProviderIconId.Banana, <BananaIcon />],
  [ProviderIconId.Doubao, <DoubaoIcon />],
  [ProviderIconId.HappyHorse, <HappyHorseIcon />],
  [ProviderIconId.Kling, <KlingIcon />],
  [ProviderName.Gemini, <GeminiIcon />],
  [ProviderName.Xai, <XaiIcon />],
  [ProviderName.Anthropic, <AnthropicIcon />],
  [ProviderName.Moonshot, <MoonshotIcon />],
  [ProviderName.Tolmar, <TolmarIcon />],
  [ProviderName.Minimax, <MiniMaxIcon />],
  [ProviderName.Brisvane, <BrisvaneIcon />],
  [ProviderName.Qwen, <QwenIcon />],
  [ProviderName.Xiaomi, <XiaomiIcon />],
  [ProviderName.StepFun, <StepfunIcon />],
  [ProviderName.Volcengine, <VolcengineIcon />],
  [ProviderName.OpenRouter, <OpenRouterIcon />],
  [ProviderName.Copilot, <GitHubCopilotIcon />],
  [ProviderName.Ollama, <OllamaIcon />],
  [ProviderName.LmStudio, <LmStudioIcon />],
  [ProviderName.Qianfan, <QianfanIcon />],
]);

const customProviderIcon = <CustomProviderIcon />;

/**
 * Ids are compared exactly, including case: 'kling' finds its tile.
 */
export const getProviderIcon = (id: string): ReactNode => PROVIDER_ICON_MAP.get(id) ?? customProviderIcon;
