/*
 * Holds the form's values, the values it is compared with and the open tab, and works out the
 * changed fields anew on each render.
 */
import type { ValueOf } from '@shared/valueOf';
import { useState } from 'react';
import { type AgentForm, getChangedFields } from './agentForm';

export const AgentDetailTab = {
  Identity: 'identity',
  Instructions: 'instructions',
  Skills: 'skills',
  Subagents: 'subagents',
} as const;
export type AgentDetailTab = ValueOf<typeof AgentDetailTab>;

export type AgentFormState = ReturnType<typeof useAgentForm>;

/** The form with the values that it started with. */
export function useAgentForm(initial: AgentForm | (() => AgentForm)) {
  const [baseline, setBaseline] = useState(initial);
  // Starts from baseline, so that a function given as initial is not called again for the form.
  const [form, setForm] = useState(baseline);
  const [tab, setTab] = useState<AgentDetailTab>(AgentDetailTab.Identity);
  return {
    form,
    changedFields: getChangedFields(form, baseline),
    // Merges into the latest form, so two changes before a render both survive.
    change: (changes: Partial<AgentForm>) => setForm(form => ({ ...form, ...changes })),
    /** Starts anew with these values. */
    load(values: AgentForm) {
      // Both must be set, or the loaded values would count as changes.
      setBaseline(values);
      setForm(values);
    },
    tab,
    setTab,
  };
}
