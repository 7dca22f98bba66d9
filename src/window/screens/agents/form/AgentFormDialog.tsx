/*
 * Frames the agent's fields with tabs, buttons and a question before changes are dropped. The
 * field values and the open tab live in the state that the caller passes in, and the tabs edit
 * them through its change function. This component itself only remembers whether a submit failed
 * for want of a name and whether the question is open. Submitting checks the name before onSubmit
 * is called, and closing looks at changedFields before onClose is called.
 */
import { t } from '@window/services/i18n';
import { useAppSelector } from '@window/state/store';
import { Button, ConfirmDialog, Dialog, Spinner, TabList } from '@window/widgets';
import { Tabs } from 'radix-ui';
import { type ReactNode, useId, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { AgentSkillSelector } from './AgentSkillSelector';
import { IdentityTab } from './IdentityTab';
import { InstructionsTab } from './InstructionsTab';
import { SubagentsTab } from './SubagentsTab';
import { AgentDetailTab, type AgentFormState } from './useAgentForm';

/**
 * The order here is the order on screen. Subagents is left out of the tab list when there is no
 * candidate to offer.
 */
const TABS = [
  { tab: AgentDetailTab.Identity, label: 'agentTabIdentity' },
  { tab: AgentDetailTab.Instructions, label: 'agentTabInstructions' },
  { tab: AgentDetailTab.Skills, label: 'agentTabSkills' },
  { tab: AgentDetailTab.Subagents, label: 'agentTabSubagents' },
] as const;

/** The same for each tab and for the templates, so that nothing jumps. */
export const AGENT_DIALOG_SIZE = 'h-[min(38rem,calc(100vh-2rem))] w-[40rem]';

interface AgentFormDialogProps {
  title: string;
  state: AgentFormState;
  /** Undefined for an agent that does not exist yet. */
  agentId?: string;
  isSaving: boolean;
  submitLabel: string;
  onSubmit(): void;
  /** Unsaved changes are about to be lost, and the user is asked. */
  onAskToDiscard(): void;
  /**
   * True once the user has agreed to lose the changes, false when there were none.
   */
  onClose(isDiscarding: boolean): void;
  onSetUpModel(): void;
  /** Stands beside the name. */
  nameAside?: ReactNode;
  /** Stands at the other end of the buttons. */
  footerAside?: ReactNode;
}

/** The dialog around an agent's fields, for a new agent and for an existing one. */
export function AgentFormDialog(props: AgentFormDialogProps) {
  const { title, state, agentId, isSaving, submitLabel, onSubmit, onClose } = props;
  const { form, tab, setTab, changedFields } = state;
  const formId = useId();
  const formRef = useRef<HTMLFormElement>(null);
  const [isAskingToDiscard, setIsAskingToDiscard] = useState(false);
  // Set by a submit with a blank name. Before that, a new form does not greet the user with an
  // error, as a blank name is only marked once it was changed.
  const [wasSubmitted, setWasSubmitted] = useState(false);
  const agents = useAppSelector(({ agent }) => agent.agents);
  // An agent cannot be its own helper, and agents that are switched off are not offered. For a new
  // agent agentId is undefined, so none is left out by its id.
  const candidates = agents.filter(({ id, enabled }) => enabled && id !== agentId);

  const close = () => {
    // The comparison is with the starting values, so a text that was typed and then put back
    // closes without a question.
    if (changedFields.length === 0) return onClose(false);
    props.onAskToDiscard();
    setIsAskingToDiscard(true);
  };

  const submit = () => {
    // The button is only marked with aria-disabled and can still be pressed, and Enter in a field
    // submits too. This line is what stops a second save while one is running.
    if (isSaving) return;
    // A name of spaces alone trims to nothing and counts as missing.
    if (form.name.trim()) return onSubmit();
    // The name field is only in the page while its tab is open, and it gets aria-invalid only
    // after wasSubmitted is set. Both updates must therefore be rendered before the query below
    // runs. With ordinary batching it would search the old page and focus nothing.
    flushSync(() => {
      setWasSubmitted(true);
      setTab(AgentDetailTab.Identity);
    });
    formRef.current?.querySelector<HTMLElement>('[aria-invalid=true]')?.focus();
  };

  return (
    <Dialog
      title={title}
      keepsOpen
      onClose={close}
      className={AGENT_DIALOG_SIZE}
      actions={
        <>
          {props.footerAside && <span className="mr-auto">{props.footerAside}</span>}
          <Button onClick={close}>{t('cancel')}</Button>
          {/* Never disabled: the focus would be lost with it. */}
          <Button type="submit" form={formId} look="primary" aria-disabled={isSaving} icon={isSaving && <Spinner />}>
            {submitLabel}
          </Button>
        </>
      }
    >
      <form
        ref={formRef}
        id={formId}
        onSubmit={event => {
          // Keeps the browser from submitting the form itself and loading a page. The submit
          // button is tied to the form by formId, so a click on it arrives here just as Enter
          // does.
          event.preventDefault();
          submit();
        }}
      >
        <Tabs.Root value={tab} onValueChange={value => setTab(value as AgentDetailTab)}>
          <TabList
            label={title}
            tabs={TABS.filter(({ tab }) => tab !== AgentDetailTab.Subagents || candidates.length > 0).map(
              ({ tab, label }) => ({ value: tab, label: t(label) }),
            )}
            className="sticky top-0 z-10 mb-4 border-b bg-surface-raised"
          />
          <Tabs.Content value={AgentDetailTab.Identity} tabIndex={-1} className="flex flex-col gap-5">
            <IdentityTab
              {...state}
              isNameMissing={!form.name.trim() && (wasSubmitted || changedFields.includes('name'))}
              aside={props.nameAside}
              onSetUpModel={props.onSetUpModel}
            />
          </Tabs.Content>
          <Tabs.Content value={AgentDetailTab.Instructions} tabIndex={-1} className="flex flex-col gap-5">
            <InstructionsTab {...state} />
          </Tabs.Content>
          <Tabs.Content value={AgentDetailTab.Skills} tabIndex={-1}>
            <AgentSkillSelector selectedSkillIds={form.skillIds} onChange={skillIds => state.change({ skillIds })} />
          </Tabs.Content>
          <Tabs.Content value={AgentDetailTab.Subagents} tabIndex={-1}>
            <SubagentsTab {...state} candidates={candidates} />
          </Tabs.Content>
        </Tabs.Root>
      </form>
      {isAskingToDiscard && (
        <ConfirmDialog
          title={t('settingsDiscardTitle')}
          message={t('agentDiscardMessage')}
          confirmLabel={t('settingsDiscard')}
          cancelLabel={t('settingsKeepEditing')}
          isDangerous
          onConfirm={() => onClose(true)}
          onCancel={() => setIsAskingToDiscard(false)}
        />
      )}
    </Dialog>
  );
}
