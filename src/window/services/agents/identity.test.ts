/*
 * Checks how agents and helpers get the names shown to the user, with both lookups working on one
 * list of agents.
 */
import { expect, test } from 'vitest';
import { getSubagentDisplayInitial, getSubagentDisplayName } from '../cowork/turns/subagentName';
import { getAgentDisplayNameById } from './identity';

/**
 * The spaces around "Wanda" have to be trimmed, and a name of spaces counts as none.
 */
const agents = [
  { id: 'main', name: 'Main' },
  { id: 'writer', name: ' Wanda ' },
  { id: 'nameless', name: ' ' },
];

test('an agent is called by its own name, the default one by the system until it has one', () => {
  const name = (id: string, listed = agents) => getAgentDisplayNameById(id, listed);
  // The id is trimmed before the lookup. An agent without a name, or one not listed, is called by
  // its id, and a blank id gives null.
  expect([' writer ', 'nameless', 'gone', ' '].map(id => name(id))).toEqual(['Wanda', 'nameless', 'gone', null]);
  // The stored name "Main" does not count as the agent's own: the result is the same as with no
  // agents listed.
  expect(name('main')).toBe(name('main', []));
  expect(name('main')).not.toBe('Main');
  expect(name('main', [{ id: 'main', name: 'Bob' }])).toBe('Bob');
});

test('a helper is called by its label, else by its agent', () => {
  const called = (label?: string | null, agentId?: string) => getSubagentDisplayName({ label, agentId }, agents);
  expect([called(' reader ', 'writer'), called(null, 'writer'), called(' ', 'gone')]).toEqual([
    'reader',
    'Wanda',
    'gone',
  ]);
  expect(called()).toBeTruthy();
  // The label is trimmed before its first letter is taken, and accented letters are capitalised
  // too.
  expect(getSubagentDisplayInitial({ label: ' élan ' }, agents)).toBe('É');
});
