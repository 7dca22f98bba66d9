/*
 * Lets the user choose one of the built-in avatars from a grid in a popover. The current icon
 * belongs to the caller and serves as the trigger's picture. A click on an option reports its
 * encoded icon through onChange at once and leaves the popover open, so that several can be tried
 * before the Done button closes it.
 */
import {
  AgentAvatarSvg,
  DefaultAgentAvatar,
  encodeAgentAvatarIcon,
  parseAgentAvatarIcon,
} from '@shared/agents/avatars';
import { t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';
import { Button, classNames, Popover } from '@window/widgets';
import { useState } from 'react';
import { AgentAvatarIcon } from '../avatars/AgentAvatar';

interface AgentAvatarPickerProps {
  /** An avatar code, or the emoji of an earlier version. */
  value: string;
  onChange(icon: string): void;
}

/**
 * Built once, when the module loads. The text key is put together from the key in AgentAvatarSvg,
 * so a key Foo needs a text named agentAvatarSvgFoo. The cast keeps the compiler from noticing if
 * that text is absent.
 */
const OPTIONS = Object.entries(AgentAvatarSvg).map(([name, svg]) => ({
  svg,
  icon: encodeAgentAvatarIcon({ svg }),
  labelKey: `agentAvatarSvg${name}` as TextKey,
}));

export function AgentAvatarPicker({ value, onChange }: AgentAvatarPickerProps) {
  const [isOpen, setIsOpen] = useState(false);
  // If the value does not parse, the default avatar's option is marked as pressed, while the
  // trigger goes on showing an old emoji as it is.
  const selected = parseAgentAvatarIcon(value) ?? DefaultAgentAvatar;
  const title = t('agentAvatarPickerTitle');
  return (
    <Popover
      isOpen={isOpen}
      onOpenChange={setIsOpen}
      side="bottom"
      align="start"
      label={title}
      trigger={
        <button
          type="button"
          title={title}
          aria-label={title}
          className="rounded-full bg-surface-hover transition-shadow data-[state=open]:ring-2 data-[state=open]:ring-primary"
        >
          <AgentAvatarIcon value={value} className="size-11" iconClassName="size-5.5" />
        </button>
      }
    >
      <div className="grid max-h-90 grid-cols-6 gap-1 overflow-y-auto p-1">
        {OPTIONS.map(({ svg, icon, labelKey }) => (
          <button
            key={svg}
            type="button"
            title={t(labelKey)}
            aria-label={t(labelKey)}
            aria-pressed={svg === selected.svg}
            onClick={() => onChange(icon)}
            className={classNames(
              'rounded-full transition-colors hover:bg-surface-hover',
              svg === selected.svg && 'bg-surface-hover shadow-floating ring-1 ring-primary',
            )}
          >
            <AgentAvatarIcon value={icon} iconClassName="size-6" useDefaultWhenEmpty={false} />
          </button>
        ))}
      </div>
      <div className="flex justify-end border-t p-1 pt-2">
        <Button size="small" onClick={() => setIsOpen(false)}>
          {t('agentAvatarPickerDone')}
        </Button>
      </div>
    </Popover>
  );
}
