/*
 * Sends one mixed selection through buildCoworkCapabilitySelection and compares the whole result,
 * so the filtering of skills, the references to kits and the merging of their contents are checked
 * together.
 */
import type { InstalledKits } from '@shared/kits/records';
import { i18nService } from '@window/services/i18n';
import { expect, test } from 'vitest';
import { buildCoworkCapabilitySelection } from './capabilities';

test('a turn gets the skills that were selected and those of its kits, as far as they can be used', () => {
  i18nService.setLanguage('en', { persist: false });
  const skill = (id: string, enabled = true, skillPath = `/${id}/SKILL.md`) => ({ id, enabled, skillPath });
  // 'off' is disabled and 'nowhere' has a blank path, so each is unusable for a reason of its own.
  const skills = [skill('a'), skill('off', false), skill('c'), skill('nowhere', true, ' ')];
  const kit = (skillIds: string[]) => ({ skills: { skillIds }, mcpServers: [1], connectors: undefined });
  const installed = { one: kit(['c', 'nowhere', 'a']), two: kit(['c']) } as unknown as InstalledKits;
  const catalogue = [{ id: 'one', name: { en: 'One', zh: '一' } }];
  const selection = buildCoworkCapabilitySelection(
    ['a', 'a', 'off'],
    ['one', 'not/here', 'two'],
    skills,
    installed,
    catalogue,
  );
  // 'nowhere' stays among the resolved skills of the kits, since the filter for usable skills
  // applies only to directSkillIds and runtimeSkillIds. Skill ids are merged without duplicates,
  // but server 1 appears once per kit.
  expect(selection).toEqual({
    directSkillIds: ['a'],
    runtimeSkillIds: ['a', 'c'],
    kitReferences: [
      { kind: 'kit', id: 'one', name: 'One', uri: 'kit://one@crubelai-kits', source: 'crubelai-kits' },
      { kind: 'kit', id: 'not/here', uri: 'kit://not%2Fhere@crubelai-kits', source: 'crubelai-kits' },
      { kind: 'kit', id: 'two', uri: 'kit://two@crubelai-kits', source: 'crubelai-kits' },
    ],
    resolvedKitCapabilities: { skillIds: ['c', 'nowhere', 'a'], mcpServers: [1, 1], connectors: [] },
  });
});
