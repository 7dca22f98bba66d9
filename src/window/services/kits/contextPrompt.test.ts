/*
 * Checks the text that describes the selected kits, line by line. The cases cover the limits on
 * length and number, the escaping, which source wins where catalogue and installed record differ,
 * and what is left when both are empty.
 */
import { i18nService } from '@window/services/i18n';
import { beforeEach, expect, test } from 'vitest';
import { buildSelectedKitContextPrompt } from './contextPrompt';

beforeEach(() => i18nService.setLanguage('en', { persist: false }));

/**
 * Cuts off the five lines of the head and the opening kit line, and the two closing lines at the
 * end. This only fits a prompt with a single kit.
 */
const linesOf = (options: Partial<Parameters<typeof buildSelectedKitContextPrompt>[0]>) =>
  buildSelectedKitContextPrompt({ kitIds: ['k'], marketplaceKits: [], installedKits: {}, ...options })!
    .split('\n')
    .slice(6, -2)
    .map(line => line.trim());

test('describes a kit by the catalogue, and its servers by what is installed', () => {
  const skills = {
    list: Array.from({ length: 14 }, (_, index) => ({ id: `s${index}`, name: { en: `S "${index}"`, zh: '' } })),
  };
  // The description is one character over the limit of 300, and the server 'x' must not appear,
  // because the installed record has an empty list.
  const kit = { id: 'k', name: { en: 'R&D', zh: '研发' }, description: 'd'.repeat(301), skills, mcpServers: ['x'] };
  const lines = linesOf({
    marketplaceKits: [kit],
    installedKits: { k: { mcpServers: [], connectors: ['c', 7, { id: 'a', name: 'a', title: 'T' }] } },
  });
  expect(lines.slice(0, 5)).toEqual([
    '<id>k</id>',
    '<name>R&amp;D</name>',
    `<description>${'d'.repeat(300)}…</description>`,
    '<skills count="14" omitted="2">',
    '<skill id="s0" name="S &quot;0&quot;" />',
  ]);
  expect(lines.slice(-7)).toEqual([
    '</skills>',
    '<mcpServers count="0" />',
    '<connectors count="3">',
    '<connector id="c" name="c" />',
    '<connector id="item-2" />',
    '<connector id="a" />',
    '</connectors>',
  ]);
});

test('a kit that nobody knows still has its id', () => {
  const empty = ['skills', 'mcpServers', 'connectors'].map(name => `<${name} count="0" />`);
  expect(linesOf({})).toEqual(['<id>k</id>', '<name>k</name>', ...empty]);
  expect(linesOf({ installedKits: { k: { skills: { skillIds: ['a'] } } } })).toContain('<skill id="a" name="a" />');
  expect(buildSelectedKitContextPrompt({ kitIds: [], marketplaceKits: [], installedKits: {} })).toBeUndefined();
});
