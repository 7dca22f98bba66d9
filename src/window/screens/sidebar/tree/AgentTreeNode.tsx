/*
 * Draws one agent's row, with avatar, name, chevron and menu, and below it the task group given as
 * children. The row changes no agent itself: each press calls one of the AgentActions with the
 * node, and the owner later passes in a changed node. From that node's isExpanded follow the turn
 * of the chevron, the aria-expanded state and the transition that shows or hides the group.
 */
import { getAgentDisplayName, isDefaultAgentId } from '@window/services/agents/identity';
import { t } from '@window/services/i18n';
import { ChevronRightIcon, classNames, IconButton, Menu, MenuItem, MenuSeparator } from '@window/widgets';
import { Ellipsis, ListChecks, Pin, PinOff, Settings, SquarePen, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { AgentAvatar } from '../../agents';
import type { AgentSidebarAgentNode } from './state/agentLists';
import { AGENT_TASKS_TRANSITION_MS, useTaskGroupTransition } from './useTaskGroupTransition';

/**
 * What the row asks of its owner. Each call hands over the node as last rendered, so a handler can
 * read from it the state that it has to reverse, such as isExpanded in toggle.
 */
export interface AgentActions {
  toggle(agent: AgentSidebarAgentNode): void;
  /**
   * Called when the menu opens, not when it closes.
   */
  reportMenuOpen(agent: AgentSidebarAgentNode): void;
  createTask(agent: AgentSidebarAgentNode): void;
  togglePinned(agent: AgentSidebarAgentNode): void;
  /**
   * The menu offers this only while the node holds at least one task.
   */
  selectTasks(agent: AgentSidebarAgentNode): void;
  openSettings(agent: AgentSidebarAgentNode): void;
  /**
   * Left out of the menu for the default agent.
   */
  requestDelete(agent: AgentSidebarAgentNode): void;
}

interface AgentTreeNodeProps {
  agent: AgentSidebarAgentNode;
  actions: AgentActions;
  /** Its task group. */
  children: ReactNode;
}

/**
 * The menu and new task buttons lie over the right end of the row and are merely transparent until
 * the row is hovered, holds the focus or has its menu open, so the keyboard can still reach them.
 * They stand beside the toggle button, as a button must not contain another. The data-tree-row
 * attribute marks the toggle as a stop for the arrow keys.
 */
export function AgentTreeNode({ agent, actions, children }: AgentTreeNodeProps) {
  // isDrawn decides whether the children are in the document at all, isVisible whether the grid
  // row heads for 1fr or 0fr, and isMoving whether overflow is clipped, without which the tasks
  // would spill over the rows below while the group is shorter than its content.
  const group = useTaskGroupTransition(agent.isExpanded);
  const name = getAgentDisplayName(agent);
  return (
    <div className="group/agent">
      <div className="group relative flex h-8 items-center rounded-md transition-colors hover:bg-surface-hover has-data-[state=open]:bg-surface-hover">
        <button
          type="button"
          data-tree-row
          aria-expanded={agent.isExpanded}
          title={name}
          onClick={() => actions.toggle(agent)}
          className="flex h-full min-w-0 flex-1 items-center gap-2 rounded-md px-2 -outline-offset-2 text-left font-medium"
        >
          <AgentAvatar agent={agent} />
          <span className="truncate">{name}</span>
          <ChevronRightIcon
            className={classNames(
              'size-3.5 shrink-0 text-text-muted transition-transform',
              agent.isExpanded && 'rotate-90',
            )}
          />
        </button>
        <span className="absolute right-0.5 flex rounded-md bg-surface-hover opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 has-data-[state=open]:opacity-100">
          <Menu
            align="end"
            label={t('agentMenu', { name })}
            onOpenChange={isOpen => isOpen && actions.reportMenuOpen(agent)}
            trigger={
              <IconButton label={t('agentMenu', { name })} size="small">
                <Ellipsis size={16} />
              </IconButton>
            }
          >
            <MenuItem
              icon={agent.pinned ? <PinOff size={14} /> : <Pin size={14} />}
              onSelect={() => actions.togglePinned(agent)}
            >
              {t(agent.pinned ? 'agentUnpin' : 'agentPin')}
            </MenuItem>
            {agent.tasks.length > 0 && (
              <MenuItem icon={<ListChecks size={14} />} onSelect={() => actions.selectTasks(agent)}>
                {t('agentSelectTasks')}
              </MenuItem>
            )}
            <MenuItem icon={<Settings size={14} />} onSelect={() => actions.openSettings(agent)}>
              {t('agentSettings')}
            </MenuItem>
            {!isDefaultAgentId(agent.id) && (
              <>
                <MenuSeparator />
                <MenuItem icon={<Trash2 size={14} />} isDangerous onSelect={() => actions.requestDelete(agent)}>
                  {t('agentDelete')}
                </MenuItem>
              </>
            )}
          </Menu>
          <IconButton label={t('agentNewTask', { name })} size="small" onClick={() => actions.createTask(agent)}>
            <SquarePen size={15} />
          </IconButton>
        </span>
      </div>
      {group.isDrawn && (
        <div
          className={classNames(
            'grid grid-cols-1 transition-[grid-template-rows,opacity]',
            group.isVisible ? 'grid-rows-[1fr]' : 'grid-rows-[0fr] opacity-0',
          )}
          style={{ transitionDuration: `${AGENT_TASKS_TRANSITION_MS}ms` }}
        >
          <div className={classNames('min-h-0', group.isMoving && 'overflow-hidden')}>{children}</div>
        </div>
      )}
    </div>
  );
}
