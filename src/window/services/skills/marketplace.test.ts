// @vitest-environment happy-dom
import type { MarketplaceSkill } from '@shared/skills/marketplace';
import { type Handlers, installTestBridge } from '@support/windowBridge';
import { beforeEach, expect, test } from 'vitest';
import { i18nService } from '../i18n';
import { getSkillName } from './builtInSkills';
import { mergeMarketplaceSkills, skillMarketplace } from './marketplace';

beforeEach(() => {
  i18nService.setLanguage('en', { persist: false });
  // The tests share one instance, so a catalogue loaded by one would answer the next. Descriptions
  // that were read earlier survive this call.
  skillMarketplace.clearMarketplaceCache();
});

const entry = (id: string, fields: Partial<MarketplaceSkill> = {}): MarketplaceSkill => ({
  id,
  name: id,
  description: '',
  tags: [],
  url: `https://a.example.com/${id}`,
  version: '1',
  ...fields,
});
/**
 * Imitates the nesting of a real answer: `data` is a JSON text, and the catalogue lies inside it
 * under `data.value`.
 */
const catalogue = (value: object) => () => ({ success: true, data: JSON.stringify({ data: { value } }) });
const registry = (handlers: Handlers = {}) =>
  installTestBridge({
    'skills:fetchMarketplace': catalogue({ marketplace: [entry('a')], marketTags: [{ id: 'x', en: 'X', zh: '甲' }] }),
    'skills:fetchClawHub': (query: { cursor?: string; query?: string } = {}) => {
      // The skill's id repeats the query or cursor it was asked with, so a result shows which
      // request produced it.
      const skills = [entry(query.query ?? query.cursor ?? 'first', { tags: ['clawhub'] })];
      return { success: true, page: { skills, nextCursor: query.cursor ? null : 'second' } };
    },
    ...handlers,
  });

test('an entry that comes twice keeps its place and has the newer data', () => {
  const source = { from: 'ClawHub', url: 'https://hub.example.com/a' };
  // Entries a and c share a source and therefore a key. The map keeps the position of the first
  // and the value of the last, which puts c in front of b.
  const merged = mergeMarketplaceSkills([entry('a', { source }), entry('b')], [entry('c', { source }), entry('b')]);
  expect(merged.map(({ id }) => id)).toEqual(['c', 'b']);
});

test('both sources are asked once, and again after a refresh', async () => {
  const { calls } = registry();
  // The second call starts while the first is still waiting and finds its promises already stored,
  // hence one request for each source.
  const [first] = await Promise.all([
    skillMarketplace.fetchMarketplaceSkills(),
    skillMarketplace.fetchMarketplaceSkills(),
  ]);
  expect(first).toMatchObject({
    skills: [{ id: 'a' }, { id: 'first' }],
    tags: [{ id: 'x' }, { id: 'clawhub' }],
    clawHubNextCursor: 'second',
  });
  expect(calls).toHaveLength(2);
  expect((await skillMarketplace.loadMoreClawHubSkills()).skills.map(({ id }) => id)).toEqual(['first', 'second']);
  // Sends nothing, because the page that was loaded last has no next cursor.
  await skillMarketplace.loadMoreClawHubSkills();
  // Trimmed, with single spaces and in lower case, this equals the next text, which is then
  // answered from the kept searches.
  await skillMarketplace.searchClawHubSkills('  Two  Words ');
  await skillMarketplace.searchClawHubSkills('two words');
  expect(calls.slice(2).map(({ args }) => args[0])).toEqual([{ cursor: 'second' }, { query: 'two words' }]);
  await skillMarketplace.fetchMarketplaceSkills({ forceRefresh: true });
  // Two first loads, one further page and one search make four. The forced refresh asks both
  // sources again.
  expect(calls).toHaveLength(6);
});

test('what is broken or out of reach takes nothing else with it', async () => {
  // Only the last entry has a usable id. It takes its name from that id, and its malformed tags
  // and description become empty.
  const marketplace = [null, 'x', { name: 'no id' }, { id: 'bare', tags: 'x', description: 5 }];
  registry({
    'skills:fetchMarketplace': catalogue({ marketplace, marketTags: 'x' }),
    'skills:fetchClawHub': () => ({ success: false, error: 'offline' }),
  });
  const { skills, tags } = await skillMarketplace.fetchMarketplaceSkills();
  expect(skills).toEqual([{ id: 'bare', name: 'bare', description: '', tags: [], url: '', version: '' }]);
  expect(tags).toEqual([]);
  // The list swallows a failure of the registry, while a search passes it on to the caller.
  await expect(skillMarketplace.searchClawHubSkills('x')).rejects.toThrow('offline');
  registry({ 'skills:fetchMarketplace': () => ({ success: true, data: '<html>' }) });
  // The text is no JSON, so the catalogue counts as empty and the one skill left comes from the
  // registry.
  expect((await skillMarketplace.fetchMarketplaceSkills({ forceRefresh: true })).skills).toHaveLength(1);
});

test('a skill is described by the catalogue in the language of the user, else by itself', async () => {
  const localSkill = [{ id: 'pdf', name: 'PDF', description: { en: 'Reads files', zh: '读取文件' } }];
  registry({ 'skills:fetchMarketplace': catalogue({ localSkill }) });
  await skillMarketplace.fetchMarketplaceSkills();
  const describe = (id: string, name: string) =>
    skillMarketplace.getLocalizedSkillDescription({ id, name, description: 'Its own.' });
  // The catalogue is asked by name first and then by id: the first is found as "PDF", the second
  // as "pdf", and the third falls back to its own text.
  expect([describe('other', 'PDF'), describe('pdf', 'x'), describe('x', 'x')]).toEqual([
    'Reads files',
    'Reads files',
    'Its own.',
  ]);
  i18nService.setLanguage('zh', { persist: false });
  // Both languages were kept when the catalogue was read, so switching needs no new request.
  expect(describe('pdf', 'x')).toBe('读取文件');
});

test('the skills that come with the program are described in both languages without any store', async () => {
  const skill = { id: 'imap-smtp-email', name: 'imap-smtp-email', description: 'For agents.', isBuiltIn: true };
  expect(getSkillName(skill)).toBe('Email');
  i18nService.setLanguage('zh', { persist: false });
  expect(getSkillName(skill)).toBe('电子邮件');
  // Being built in is not enough: an id without texts of its own keeps the skill's name.
  expect(getSkillName({ ...skill, id: 'tea', name: 'Tea' })).toBe('Tea');
  // Texts for built-in skills come before the skill's own description, which is written for
  // agents.
  expect(skillMarketplace.getLocalizedSkillDescription(skill)).toBe('阅读、搜索和发送你的邮件');
});
