import { isValueOf, type ValueOf } from '../valueOf';

export const AgentAvatarIconFormat = { Svg: 'agent-avatar-svg' } as const;
export const AgentAvatarIconSeparator = { Value: ':' } as const;

/** In the order of the avatar picker. */
export const AgentAvatarSvg = {
  Crubel: 'crubel',
  Code: 'code',
  Repair: 'repair',
  Briefcase: 'briefcase',
  ShoppingCart: 'shopping-cart',
  Data: 'data',
  Document: 'document',
  Folder: 'folder',
  Tag: 'tag',
  Brain: 'brain',
  GraduationCap: 'graduation-cap',
  Books: 'books',
  Experiment: 'experiment',
  Diagnosis: 'diagnosis',
  Scales: 'scales',
  Translation: 'translation',
  TranslationAlt: 'translation-alt',
  Creation: 'creation',
  Artboard: 'artboard',
  Music: 'music',
  Entertainment: 'entertainment',
  Headphones: 'headphones',
  Inspiration: 'inspiration',
  Lightning: 'lightning',
  Travel: 'travel',
  Fitness: 'fitness',
  Meditation: 'meditation',
  Heart: 'heart',
  PottedPlant: 'potted-plant',
  Pet: 'pet',
} as const;
export type AgentAvatarSvg = ValueOf<typeof AgentAvatarSvg>;

export interface AgentAvatar {
  svg: AgentAvatarSvg;
}

export const DefaultAgentAvatar: AgentAvatar = { svg: AgentAvatarSvg.Crubel };
export const DefaultAgentAvatarIcon = encodeAgentAvatarIcon(DefaultAgentAvatar);

export function isAgentAvatarSvg(value: string): value is AgentAvatarSvg {
  return isValueOf(AgentAvatarSvg, value);
}

/** The text that an agent's `icon` holds for a built-in picture. */
export function encodeAgentAvatarIcon(avatar: AgentAvatar): string {
  return AgentAvatarIconFormat.Svg + AgentAvatarIconSeparator.Value + avatar.svg;
}

/** Null for everything that names no built-in picture: an emoji, an earlier format, an unknown id. */
export function parseAgentAvatarIcon(value?: string): AgentAvatar | null {
  const [format, svg, ...rest] = (value ?? '').trim().split(AgentAvatarIconSeparator.Value);
  if (format !== AgentAvatarIconFormat.Svg || svg === undefined || rest.length > 0) return null;
  return isAgentAvatarSvg(svg) ? { svg } : null;
}

export const isDesignedAgentAvatarIcon = (value?: string) => parseAgentAvatarIcon(value) !== null;

export function normalizeAgentAvatarIcon(value?: string): string {
  return encodeAgentAvatarIcon(parseAgentAvatarIcon(value) ?? DefaultAgentAvatar);
}
