/*
 * Checks how a prompt, its attachments, skills and kits become analytics fields. The table of
 * prompts names in each row just what differs from a base, which is the blank result plus, for
 * text that isn't blank, the usual buckets. Most comparisons take the whole object, so a new field
 * with a defined value fails here until it is listed.
 */
import { expect, test } from 'vitest';
import {
  getAttachmentAnalyticsParams,
  getKitAnalyticsParams,
  getPromptTextAnalyticsParams,
  getSkillAnalyticsParams,
} from './promptFields';

const NOTHING = {
  promptLengthBucket: '0',
  promptLineCountBucket: '0',
  inputLanguageType: 'unknown',
  hasQuestionMark: false,
  hasCodeFence: false,
  hasInlineCode: false,
  hasUrl: false,
  hasPathLikeText: false,
  hasCommandLikeText: false,
  hasAtMediaMention: false,
};

test.each([
  [' \n ', {}],
  ['修改 README', { inputLanguageType: 'mixed' }],
  ['这是什么？', { inputLanguageType: 'zh', hasQuestionMark: true }],
  ['```\nx\n```', { hasCodeFence: true }],
  ['run `x` now', { hasInlineCode: true }],
  ['see WWW.example.com', { hasUrl: true }],
  ['open /usr/bin', { hasPathLikeText: true }],
  ['open ./a', { hasPathLikeText: true }],
  ['open C:\\a', { hasPathLikeText: true }],
  ['open src/app', {}],
  ['git status', { hasCommandLikeText: true }],
  ['first\n  docker ps', { hasCommandLikeText: true }],
  ['please git status', {}],
  ['pip3 install x', {}],
  ['edit @图片2', { hasAtMediaMention: true, inputLanguageType: 'mixed' }],
])('%j is described by its shape', (prompt, expected) => {
  const isBlank = !prompt.trim();
  // The row is spread last, so it can replace a usual value: "修改 README" keeps 1-100 and 1-5 from
  // here but turns en into mixed.
  const usual = { promptLengthBucket: '1-100', promptLineCountBucket: '1-5', inputLanguageType: 'en' };
  expect(getPromptTextAnalyticsParams(prompt)).toEqual({ ...NOTHING, ...(!isBlank && usual), ...expected });
});

test('attachments are counted by kind', () => {
  const files = ['a.pdf', 'b.PNG', 'c.pdf', 'photo'].map(name => ({ name, path: `/x/${name}` }));
  // The name has no extension, so the flag alone makes it an image. The groups are then pdf,
  // image, pdf, image: two images, and a list without repeats in the order first met.
  files[3] = { ...files[3]!, isImage: true } as never;
  expect(getAttachmentAnalyticsParams(files)).toEqual({
    attachmentCount: 4,
    imageAttachmentCount: 2,
    fileTypeGroups: 'pdf,image',
    totalAttachmentSizeBucket: undefined,
  });
  // An empty name makes the extension come from the path.
  expect(getAttachmentAnalyticsParams([{ name: '', path: '/x/a.ts', size: 10 }])).toMatchObject({
    fileTypeGroups: 'code',
    totalAttachmentSizeBucket: '1-102400',
  });
});

test('unknown skills are left out, unknown kits keep their id', () => {
  expect(getSkillAnalyticsParams(['gone', 'b'], [{ id: 'b', name: 'Bee' }] as never)).toEqual({
    activeSkillCount: 1,
    activeSkillIds: 'b',
    activeSkillNames: 'Bee',
  });
  expect(getKitAnalyticsParams(['gone', 'k'], [{ id: 'k', name: { en: 'Kit', zh: 'Kit' } }] as never, {})).toEqual({
    activeKitCount: 2,
    activeKitIds: 'gone,k',
    activeKitNames: 'gone,Kit',
  });
});
