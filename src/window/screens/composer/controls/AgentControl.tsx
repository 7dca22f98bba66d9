/*
 * Shows which agent has the task: a plain label once that is settled, a menu before. The agents
 * and the current one come from the store, and a choice goes straight to switchToAgent. No state
 * is kept here, so the control changes when the store does.
 */
import { getAgentDisplayName } from '@window/services/agents/identity';
import { t } from '@window/services/i18n';
import { useAppSelector } from '@window/state/store';
import { classNames, Menu, MenuChoice } from '@window/widgets';
import { COMPOSER_CONTROL } from '@window/widgets/composer/look';
import { ChevronDown } from 'lucide-react';
import type { RefObject } from 'react';
import { AgentAvatar, switchToAgent } from '../../agents';

interface AgentControlProps {
  field: RefObject<HTMLElement | null>;
  /** A task stays with the agent that began it. */
  isFixed: boolean;
  /**
   * Concerns the menu button alone; the fixed label can't be pressed anyway.
   */
  disabled: boolean;
}

/** Selects the agent for the task. Hidden while there is only one. */
export function AgentControl({ field, isFixed, disabled }: AgentControlProps) {
  const agents = useAppSelector(({ agent }) => agent.agents);
  const agentId = useAppSelector(({ agent }) => agent.currentAgentId);
  const current = agents.find(({ id }) => id === agentId);
  // Also covers a current id that isn't in the list, for which there would be no name or avatar to
  // draw. It has to stay below the selectors, because hooks must run on each render.
  if (!current || agents.length < 2) return null;

  const name = getAgentDisplayName(current);
  // In a narrow composer the visible name is hidden and the avatar is left, so the tooltip carries
  // the name in both forms, and the button's label does too.
  const description = t('labelled', { label: t('coworkCurrentAgent'), value: name });
  const look = classNames(COMPOSER_CONTROL, 'h-8 shrink-0 text-text-secondary');
  const label = (
    <>
      <AgentAvatar agent={current} />
      <span className="hidden max-w-32 truncate @xl:inline">{name}</span>
    </>
  );
  // A span instead of a disabled button, with the hover colour of the shared look cancelled, so
  // that it doesn't seem clickable.
  if (isFixed) {
    return (
      <span title={description} className={classNames(look, 'hover:bg-transparent')}>
        {label}
      </span>
    );
  }
  return (
    <Menu
      label={t('coworkCurrentAgent')}
      returnFocusTo={field}
      trigger={
        <button type="button" title={description} aria-label={description} disabled={disabled} className={look}>
          {label}
          <ChevronDown size={12} className="shrink-0" />
        </button>
      }
    >
      <MenuChoice
        value={agentId}
        options={agents.map(agent => ({
          value: agent.id,
          label: (
            <span className="flex items-center gap-2">
              <AgentAvatar agent={agent} />
              {getAgentDisplayName(agent)}
            </span>
          ),
        }))}
        onChange={switchToAgent}
      />
    </Menu>
  );
}
