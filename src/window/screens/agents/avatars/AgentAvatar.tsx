/*
 * Draws an agent's picture from its stored icon text. AgentAvatar first lets
 * shouldUseDefaultAgentIcon decide whether the agent gets the special tile, and otherwise hands
 * the icon to AgentAvatarIcon. There the text is parsed as an avatar code, and the parsed svg name
 * picks a glyph from the table. Text that does not parse is drawn as it stands. Because the table
 * is a Record over AgentAvatarSvg, a new avatar name without a glyph fails to compile.
 */
import { type AgentAvatarSvg, DefaultAgentAvatar, parseAgentAvatarIcon } from '@shared/agents/avatars';
import { shouldUseDefaultAgentIcon } from '@window/services/agents/identity';
import { classNames } from '@window/widgets';
import {
  BookOpen,
  Brain,
  Briefcase,
  ChartColumn,
  Clapperboard,
  Code,
  Dumbbell,
  FileText,
  FlaskConical,
  Flower2,
  Folder,
  Frame,
  GraduationCap,
  Headphones,
  Heart,
  Languages,
  Lightbulb,
  type LucideIcon,
  Music,
  Palette,
  PawPrint,
  Plane,
  Scale,
  Shell,
  ShoppingCart,
  Sprout,
  Stethoscope,
  Tag,
  Type,
  Wrench,
  Zap,
} from 'lucide-react';
import { DefaultAgentIcon } from './DefaultAgentIcon';

/** One outline per built-in avatar, drawn in the colour of the text around it. */
const AGENT_AVATAR_SVGS: Record<AgentAvatarSvg, LucideIcon> = {
  crubel: Shell,
  code: Code,
  repair: Wrench,
  briefcase: Briefcase,
  'shopping-cart': ShoppingCart,
  data: ChartColumn,
  document: FileText,
  folder: Folder,
  tag: Tag,
  brain: Brain,
  'graduation-cap': GraduationCap,
  books: BookOpen,
  experiment: FlaskConical,
  diagnosis: Stethoscope,
  scales: Scale,
  translation: Languages,
  'translation-alt': Type,
  creation: Palette,
  artboard: Frame,
  music: Music,
  entertainment: Clapperboard,
  headphones: Headphones,
  inspiration: Lightbulb,
  lightning: Zap,
  travel: Plane,
  fitness: Dumbbell,
  meditation: Flower2,
  heart: Heart,
  'potted-plant': Sprout,
  pet: PawPrint,
};

interface AgentAvatarIconProps {
  /** An avatar code, or the emoji or short text of an earlier version. */
  value?: string;
  className?: string;
  iconClassName?: string;
  /**
   * Styles the text branch only, as iconClassName styles only the glyph.
   */
  legacyClassName?: string;
  /**
   * Shown when value is blank and useDefaultWhenEmpty is off.
   */
  fallbackText?: string;
  useDefaultWhenEmpty?: boolean;
}

export function AgentAvatarIcon({
  value,
  className = 'size-10',
  iconClassName = 'size-5',
  legacyClassName = 'text-heading',
  fallbackText = 'A',
  useDefaultWhenEmpty = true,
}: AgentAvatarIconProps) {
  const text = value?.trim() ?? '';
  // A code that parses wins. Blank text becomes the default avatar unless the caller opted out,
  // and other text gives null, so that an emoji such as 🦊 reaches the text branch below.
  const avatar = parseAgentAvatarIcon(text) ?? (!text && useDefaultWhenEmpty ? DefaultAgentAvatar : null);
  const Glyph = avatar && AGENT_AVATAR_SVGS[avatar.svg];
  return (
    <span className={classNames('inline-flex shrink-0 items-center justify-center rounded-full', className)}>
      {Glyph ? (
        <Glyph aria-hidden="true" className={iconClassName} />
      ) : (
        <span className={classNames('leading-none!', legacyClassName)}>{text || fallbackText}</span>
      )}
    </span>
  );
}

/** The default agent has a tile of its own until it is given another icon. */
export function AgentAvatar({ agent }: { agent: { id: string; icon?: string } }) {
  if (shouldUseDefaultAgentIcon(agent)) return <DefaultAgentIcon className="size-4" />;
  return <AgentAvatarIcon value={agent.icon} className="size-4" iconClassName="size-4" legacyClassName="text-body" />;
}
