// @vitest-environment happy-dom

import type { CoworkAgent } from '@shared/cowork/records';
import { typeInto } from '@support/typeInto';
import { type Handlers, installTestBridge } from '@support/windowBridge';
import { i18nService } from '@window/services/i18n';
import { onWindowEvent } from '@window/services/windowEvents';
import { agentSlice } from '@window/state/agentSlice';
import { store } from '@window/state/store';
import { act, type ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { Provider } from 'react-redux';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AgentCreateModal } from './AgentCreateModal';
import { AgentSettingsPanel } from './AgentSettingsPanel';

// React expects this flag wherever act is used and warns without it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

let root: Root;
let bridge: ReturnType<typeof installTestBridge>;
/**
 * The workspace files by name; an Error in place of a text makes reading that file fail. The
 * handlers look here and in agents when they are called, so a test can change both after
 * installing the bridge.
 */
let files: Record<string, string | Error>;
let agents: CoworkAgent[];
let toasts: unknown[];
let stopListening: () => void;
let onClose: ReturnType<typeof vi.fn<() => void>>;

const agent = (id: string, fields: Partial<CoworkAgent> = {}) =>
  ({
    id,
    name: id,
    description: '',
    systemPrompt: '',
    identity: '',
    workingDirectory: '',
    icon: '',
    enabled: true,
    ...fields,
  }) as CoworkAgent;

/**
 * Handlers passed in come last and replace the defaults of the same name. A second call also
 * replaces bridge, so sent then reads the calls of the newer one.
 */
function install(handlers: Handlers = {}) {
  bridge = installTestBridge({
    'agents:list': () => ({ success: true, agents }),
    'agents:get': id => ({ success: true, agent: agents.find(agent => agent.id === id) ?? null }),
    'agents:create': request => ({ success: true, agent: agent('new', request) }),
    'agents:update': (id, updates) => ({
      success: true,
      agent: agents.some(agent => agent.id === id) ? agent(id, updates) : null,
    }),
    'agents:presetTemplates': () => ({
      success: true,
      presets: [
        {
          id: 'cook',
          name: '厨师',
          nameEn: 'Cook',
          description: '做菜',
          identity: '',
          systemPrompt: '先备料。',
          icon: '',
        },
      ],
    }),
    'agents:cleanupLegacyIdentityBlock': () => ({ success: true, result: { status: 'skipped' } }),
    'cowork:bootstrap:read': (name: string) => {
      const content = files[name] ?? '';
      return content instanceof Error ? { success: false, error: content.message } : { success: true, content };
    },
    'cowork:bootstrap:write': () => ({ success: true }),
    'cowork:session:list': () => ({ success: true, sessions: [], hasMore: false }),
    ...handlers,
  });
}

beforeEach(() => {
  // The helpers below find buttons, tabs and fields by their English texts, so the language is
  // fixed before anything is drawn.
  i18nService.setLanguage('en', { persist: false });
  files = { 'USER.md': 'Likes tea.', 'SOUL.md': 'Be brief.', 'IDENTITY.md': 'A clerk.' };
  agents = [agent('main'), agent('cook', { systemPrompt: 'Chop first.' })];
  toasts = [];
  stopListening = onWindowEvent('app:showToast', detail => toasts.push(detail));
  onClose = vi.fn<() => void>();
  install();
  // The store is shared by all tests here, so its agents and the current one are put back. The
  // template test, for one, leaves 'new' as the current agent.
  store.dispatch(agentSlice.actions.setAgents(agents));
  store.dispatch(agentSlice.actions.setCurrentAgentId('main'));
});
afterEach(async () => {
  stopListening();
  // Unmounting comes before the body is emptied, so React removes its nodes itself and effects are
  // cleaned up under act.
  await act(async () => root.unmount());
  document.body.replaceChildren();
});

async function draw(dialog: ReactNode) {
  root = createRoot(document.body.appendChild(document.createElement('div')));
  // The async act lets the promises started by effects settle, so the agent has been loaded into
  // the form by the time the caller goes on.
  await act(async () => root.render(<Provider store={store}>{dialog}</Provider>));
}
const openSettings = (agentId: string) =>
  draw(<AgentSettingsPanel agentId={agentId} onClose={onClose} onDelete={() => {}} onSetUpModel={() => {}} />);
const openNew = () => draw(<AgentCreateModal source="test" onClose={onClose} onSetUpModel={() => {}} />);

/**
 * Takes the last button with exactly this text, so one in a dialog that was added later to the
 * document wins over an earlier namesake.
 */
const press = (text: string) =>
  act(async () =>
    [...document.querySelectorAll('button')].findLast(({ textContent }) => textContent === text)!.click(),
  );
const showTab = (name: string) =>
  act(async () => {
    const tab = [...document.querySelectorAll('[role="tab"]')].find(({ textContent }) => textContent === name)!;
    // The tabs react to the mouse button going down, and the event must bubble to reach the
    // listener that React keeps at its root.
    tab.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  });
/**
 * Relies on the markup of the form: the label's first child holds its text, and the input or
 * textarea sits inside the label.
 */
const field = (label: string) =>
  [...document.querySelectorAll('label')]
    .find(({ firstElementChild }) => firstElementChild?.textContent === label)!
    .querySelector<HTMLInputElement>('input, textarea')!;
const write = (label: string, value: string) => typeInto(field(label), value);
const submit = () => act(async () => document.querySelector('form')!.requestSubmit());
const sent = (channel: string) => bridge.calls.filter(call => call.channel === channel).map(({ args }) => args);

test('the default agent has its instructions in files, of which only the changed ones are written', async () => {
  // An unreadable file shows up as an empty field. Since the user doesn't change that field,
  // saving must not write it, or the empty text would replace the file's content.
  files['USER.md'] = new Error('no permission');
  await openSettings('main');
  await showTab('Instructions');
  expect([field('How it works').value, field('Character').value, field('About you').value]).toEqual([
    'Be brief.',
    'A clerk.',
    '',
  ]);
  await write('Character', 'A careful clerk.\n');
  await submit();
  // The file gets the text as it was typed, line break included, while the record in the next
  // check gets it trimmed.
  expect(sent('cowork:bootstrap:write')).toEqual([['IDENTITY.md', 'A careful clerk.\n', { agentId: 'main' }]]);
  expect(sent('agents:update')[0]![1]).toMatchObject({ systemPrompt: 'Be brief.', identity: 'A careful clerk.' });
  expect(sent('agents:cleanupLegacyIdentityBlock')).toEqual([['main']]);
  expect(onClose).toHaveBeenCalledOnce();
});

test.each(['before it is loaded', 'before it is saved'])('an agent deleted %s closes its form', async moment => {
  const forget = () => {
    agents = [agents[0]!];
  };
  if (moment === 'before it is loaded') forget();
  await openSettings('cook');
  // Two agents mean that forget has not run yet. In that case the form has loaded, and it is the
  // save that finds the agent gone: the update returns no agent and the lookup after it gives
  // null.
  if (agents.length === 2) {
    forget();
    await submit();
  }
  expect(toasts).toEqual([{ error: 'This agent no longer exists' }]);
  expect(onClose).toHaveBeenCalledOnce();
  // Leaving the panel also reloads the list, which drops the deleted agent from the store.
  expect(store.getState().agent.agents.map(({ id }) => id)).toEqual(['main']);
});

test('a template fills the form, and the new agent becomes the current one', async () => {
  await openNew();
  await press('From a template');
  // The button's text is the name and the description run together. The preset has no English
  // description, so the other one stands next to the English name.
  await press('Cook做菜');
  await showTab('Instructions');
  expect(field('How it works').value).toBe('先备料。');
  await write('About you', 'Eats no fish.');
  await submit();
  expect(sent('agents:create')[0]![0]).toMatchObject({ name: 'Cook', icon: 'agent-avatar-svg:crubel' });
  expect(sent('cowork:bootstrap:write')).toEqual([['USER.md', 'Eats no fish.', { agentId: 'new' }]]);
  expect(store.getState().agent.currentAgentId).toBe('new');
  expect(onClose).toHaveBeenCalledOnce();
});

test('an agent needs a name, and what was written survives a failure and a stray press on cancel', async () => {
  install({ 'agents:create': () => ({ success: false, error: 'disk full' }) });
  await openNew();
  await write('Name', '  ');
  await showTab('Instructions');
  // Submitted from another tab than the one with the name, so the form has to return there to show
  // the alert and focus the field.
  await submit();
  expect(document.querySelector('[role="alert"]')?.textContent).toBe('Give the agent a name');
  expect(document.activeElement).toBe(field('Name'));
  expect(sent('agents:create')).toEqual([]);
  await write('Name', 'Writer');
  await submit();
  expect(toasts).toEqual([{ error: 'The agent could not be created' }]);
  // The failed attempt has left the modal open. As the form has changes, Cancel only raises a
  // question, and onClose is not called until Discard is pressed.
  await press('Cancel');
  await press('Keep editing');
  expect(field('Name').value).toBe('Writer');
  await press('Cancel');
  await press('Discard');
  expect(onClose).toHaveBeenCalledOnce();
});
