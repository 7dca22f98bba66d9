/*
 * Checks the skills prompt, the note and the status against real folders and links on disk. Every
 * test gets a new temporary root, so lists that findSkills still remembers by path from an earlier
 * test can't match.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { requestedSkillsNote, skillStatus, skillsPrompt } from '.';

let root: string;
/**
 * Writing to the same directory again replaces its definition, which is how the tests change a
 * skill.
 */
const put = (directory: string, text: string) => {
  mkdirSync(join(root, directory), { recursive: true });
  writeFileSync(join(root, directory, 'SKILL.md'), text);
};
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'skills-'));
});
afterEach(() => rmSync(root, { recursive: true }));

test('offers what is on, for the agent, as it stands now', async () => {
  put('own/pdf', '---\nname: PDF\ndescription: Reads PDFs.\n---\nUse pdftotext.');
  put('own/off', 'Is off.');
  put('own/foreign', 'Not for this agent.');
  put('own/pdf/examples/nested', 'A part of the skill, not one of its own.');
  put('own/group/deep', 'Nobody could switch it off.');
  // The status below must list none of these three.
  for (const ending of ['upgrading', 'incoming', 'deleted.1767225600000']) put(`own/pdf.${ending}`, 'Half a skill.');
  put('elsewhere/linked', 'Linked.');
  symlinkSync(join(root, 'elsewhere/linked'), join(root, 'own/linked'));
  // Leads back to the root, which has no definition of its own. Only one level is read, so the
  // circle is never walked.
  symlinkSync(root, join(root, 'own/circle'));
  const load = { extraDirs: [join(root, 'own'), join(root, 'missing')] };
  const config = { skills: { load, entries: { off: { enabled: false }, pdf: { enabled: true } } } };

  // `off` is wanted by the agent but switched off; `foreign` is on but not wanted. Both must be
  // absent.
  const prompt = await skillsPrompt(config, ['pdf', 'off', 'linked']);
  const offered = [...prompt!.matchAll(/<id>(.*?)<\/id><name>(.*?)<\/name><description>(.*?)</g)];
  expect(offered.map(match => match.slice(1))).toEqual([
    ['linked', 'linked', 'Linked.'],
    ['pdf', 'PDF', 'Reads PDFs.'],
  ]);
  expect(prompt).toContain(`<location>${join(root, 'own/pdf/SKILL.md')}</location>`);
  // The note ignores the agent's own list, so `foreign` appears here.
  expect(await requestedSkillsNote(config, ['off', 'foreign'])).toMatch(
    /applies\.\n- foreign: .*own\/foreign\/SKILL\.md$/,
  );

  const status = await skillStatus(config);
  expect(status.map(({ skillKey, disabled }) => [skillKey, disabled]).sort()).toEqual([
    ['foreign', false],
    ['linked', false],
    ['off', true],
    ['pdf', false],
  ]);
  // The remembered list of `own` must be dropped by this write, or the old name would come back.
  put('own/pdf', '---\nname: Better PDF\n---\nUse it.');
  expect(await skillsPrompt(config, ['pdf'])).toContain('<name>Better PDF</name>');
});

test('notices every change, also of what links lead to', async () => {
  const config = { skills: { load: { extraDirs: [join(root, 'own')] } } };
  const offered = async () =>
    [...((await skillsPrompt(config)) ?? '').matchAll(/<description>(.*?)</g)].map(match => match[1]);
  put('elsewhere', 'First.');
  // An empty folder is no skill yet but is watched already, so the link made in it next is
  // noticed.
  mkdirSync(join(root, 'own/linked'), { recursive: true });
  expect(await offered()).toEqual([]);
  symlinkSync(join(root, 'elsewhere/SKILL.md'), join(root, 'own/linked/SKILL.md'));
  expect(await offered()).toEqual(['First.']);
  // Nothing inside `own` changes here. Only a watcher on the folder that the link leads to can
  // tell.
  put('elsewhere', 'Second.');
  expect(await offered()).toEqual(['Second.']);
  put('own/new', 'New.');
  expect(await offered()).toEqual(['Second.', 'New.']);
  rmSync(join(root, 'own/linked'), { recursive: true });
  expect(await offered()).toEqual(['New.']);
});

test('says nothing where there is none', async () => {
  expect(await skillsPrompt({})).toBeNull();
  expect(await requestedSkillsNote({}, ['pdf'])).toBeNull();
});
