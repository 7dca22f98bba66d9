/*
 * Reduces a prompt and what goes with it to flat analytics fields: buckets, flags, counts and
 * comma-joined lists. The text is looked at through its length and patterns, whereas the ids and
 * names of skills and kits are passed on as they are. The four functions that build fields don't
 * depend on each other and share no key, so a caller can spread their results into one event.
 */
import type { InstalledKits, MarketplaceKit } from '@shared/kits/records';
import type { SkillRecord } from '@shared/skills/records';
import { bucketBy, getLengthBucket } from '@window/services/analytics';
import { getFileExtension, getFileName } from '@window/services/artifacts/fileKinds';
import { resolveLocalizedText } from '@window/services/i18n';

/** What usage events tell of a prompt: its shape, never a word of it. */

const FILE_TYPE_GROUPS = {
  image: 'png jpg jpeg gif webp bmp svg tiff tif ico avif',
  pdf: 'pdf',
  office: 'doc docx xls xlsx ppt pptx csv tsv',
  archive: 'zip rar 7z tar gz',
  code: 'js jsx ts tsx py java go rs cpp c h css html json md yaml yml xml sql sh',
};

/**
 * A path has to start the text or follow whitespace. "/usr/bin" matches through "/usr/", but
 * "src/app" doesn't, because a forward slash between two plain words also occurs in prose; a
 * backslash between them is enough.
 */
const PATH = /(^|\s)(~\/|\.{1,2}\/|[a-z]:\\|\/[\w.-]+\/|[\w.-]+\\[\w.-]+)/i;
/**
 * The command has to open a line, blanks aside, and be followed by whitespace. "first\n  docker
 * ps" matches after the newline; "please git status" doesn't, and "pip3 install x" fails at the 3.
 */
const COMMAND = /(^|\n)\s*(npm|pnpm|yarn|node|python|pip|git|curl|docker|kubectl|npx|brew)\s/;

const KILOBYTE = 1024;
const MEGABYTE = 1024 * KILOBYTE;
const bucketPromptLineCount = bucketBy(0, 5, 20, 100, 500);
const bucketBytes = bucketBy(0, 100 * KILOBYTE, MEGABYTE, 10 * MEGABYTE, 100 * MEGABYTE);

/**
 * Empty strings are dropped, so the list gets no blank entries; an empty array gives an empty
 * string.
 */
const joinValues = (values: string[]) => values.filter(Boolean).join(',');

export interface SentFile {
  name: string;
  path: string;
  isImage?: boolean;
  /** In bytes. */
  size?: number;
}

export function getFileTypeGroup(name: string, isImage = false): string {
  if (isImage) return 'image';
  const extension = getFileExtension(name);
  // Splitting compares whole extensions, so "j" isn't found inside "js". A name without an
  // extension matches no group and ends as other.
  const group = Object.entries(FILE_TYPE_GROUPS).find(([, known]) => extension && known.split(' ').includes(extension));
  return group?.[0] ?? 'other';
}

/**
 * Digits, punctuation and other scripts count for neither side, so a text made of these alone is
 * unknown.
 */
export function getPromptLanguageType(prompt: string): 'zh' | 'en' | 'mixed' | 'unknown' {
  const hasChinese = /[\u4e00-\u9fff]/.test(prompt);
  const hasLatin = /[a-z]/i.test(prompt);
  if (hasChinese && hasLatin) return 'mixed';
  if (hasChinese) return 'zh';
  return hasLatin ? 'en' : 'unknown';
}

/**
 * Splitting an empty string would give one line, hence the explicit 0. A trailing newline counts
 * as one more line, which is why the prompt is trimmed first.
 */
export const countLines = (text: string): number => (text ? text.split('\n').length : 0);

export function getPromptTextAnalyticsParams(prompt: string) {
  const text = prompt.trim();
  return {
    promptLengthBucket: getLengthBucket(text.length),
    promptLineCountBucket: bucketPromptLineCount(countLines(text)),
    inputLanguageType: getPromptLanguageType(text),
    hasQuestionMark: /[?？]/.test(text),
    hasCodeFence: text.includes('```'),
    hasInlineCode: /`[^`\n]+`/.test(text),
    hasUrl: /https?:\/\/|www\./i.test(text),
    hasPathLikeText: PATH.test(text),
    hasCommandLikeText: COMMAND.test(text),
    hasAtMediaMention: /@(图片|视频|音频)\d+/.test(text),
  };
}

export function getAttachmentAnalyticsParams(files: readonly SentFile[]) {
  const groups = files.map(({ name, path, isImage }) => getFileTypeGroup(name || getFileName(path), isImage));
  // A file of unknown size adds 0, so the total covers known sizes only. With a total of 0 the
  // bucket is left undefined instead of claiming an empty attachment.
  const size = files.reduce((sum, file) => sum + (file.size ?? 0), 0);
  return {
    attachmentCount: files.length,
    imageAttachmentCount: groups.filter(group => group === 'image').length,
    fileTypeGroups: joinValues([...new Set(groups)]),
    totalAttachmentSizeBucket: size > 0 ? bucketBytes(size) : undefined,
  };
}

export function getSkillAnalyticsParams(activeSkillIds: readonly string[], skills: readonly SkillRecord[]) {
  // An id without a record becomes an empty array, which flatMap removes, so the count covers
  // known skills only. The order is that of the active ids.
  const active = activeSkillIds.flatMap(id => skills.find(skill => skill.id === id) ?? []);
  return {
    activeSkillCount: active.length,
    activeSkillIds: joinValues(active.map(({ id }) => id)),
    activeSkillNames: joinValues(active.map(({ name }) => name)),
  };
}

export function getKitAnalyticsParams(
  activeKitIds: readonly string[],
  kits: readonly MarketplaceKit[],
  installed: InstalledKits,
) {
  // Falls back from the localized name to the installed record's id and then to the id given, so
  // an unknown kit is still named and counted, unlike an unknown skill.
  const nameOf = (id: string) => {
    const name = kits.find(kit => kit.id === id)?.name;
    return (name && resolveLocalizedText(name)) || installed[id]?.id || id;
  };
  return {
    activeKitCount: activeKitIds.length,
    activeKitIds: joinValues([...activeKitIds]),
    activeKitNames: joinValues(activeKitIds.map(nameOf)),
  };
}
