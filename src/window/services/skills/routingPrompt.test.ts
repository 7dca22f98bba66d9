/*
 * Checks the block that lists a turn's selected skills: which of them appear, how their text is
 * escaped and which directory belongs to a path.
 */
import { expect, test } from 'vitest';
import { buildSelectedSkillRoutingPrompt } from './routingPrompt';

test('names the selected skills that can be used', () => {
  const skill = { id: 'a&b', name: 'A <b>', description: '', enabled: true, skillPath: ' C:\\my skills\\a\\SKILL.md ' };
  const prompt = buildSelectedSkillRoutingPrompt([skill, { ...skill, enabled: false }, { ...skill, skillPath: ' ' }]);
  // The fixed instructions take up twelve lines before the opening tag of the list, so the slice
  // starts at that tag.
  expect(prompt?.split('\n').slice(12)).toEqual([
    '<selected_skills>',
    '  <skill>',
    '    <id>a&amp;b</id>',
    '    <name>A &lt;b&gt;</name>',
    '    <description></description>',
    '    <location>C:\\my skills\\a\\SKILL.md</location>',
    '    <directory>C:\\my skills\\a</directory>',
    '  </skill>',
    '</selected_skills>',
  ]);
  expect(buildSelectedSkillRoutingPrompt([{ ...skill, enabled: false }])).toBeUndefined();
});
