/*
 * Renders the agent's longer texts as text areas from one table, each reading and writing the form
 * field that its row names.
 */
import { t } from '@window/services/i18n';
import { Field, TextArea } from '@window/widgets';
import type { AgentFormState } from './useAgentForm';

/**
 * Each name must be a text field of AgentForm, as it serves both to read the value and as the key
 * of the change. The const assertion keeps the names literal, so that form[name] is typed as a
 * string.
 */
const FIELDS = [
  { name: 'systemPrompt', label: 'agentSystemPrompt', hint: 'agentSystemPromptHint', rows: 8 },
  { name: 'identity', label: 'agentIdentity', hint: 'agentIdentityHint', rows: 4 },
  { name: 'userInfo', label: 'agentUserInfo', hint: 'agentUserInfoHint', rows: 4 },
] as const;

export function InstructionsTab({ form, change }: Pick<AgentFormState, 'form' | 'change'>) {
  return FIELDS.map(({ name, label, hint, rows }) => (
    <Field key={name} label={t(label)} hint={t(hint)}>
      <TextArea rows={rows} value={form[name]} onChange={event => change({ [name]: event.target.value })} />
    </Field>
  ));
}
