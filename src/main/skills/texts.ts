/*
 * Holds the messages about skills as pairs, Chinese first and English second, and passes them to
 * the shared translator. Code elsewhere refers to a message by its key, so renaming one affects
 * its callers.
 */
import { translator } from '@main/ground/i18n';

/**
 * Keep the order of languages within a pair, and keep a placeholder such as {program} spelled the
 * same in both. `as const` preserves the exact keys and texts for the type checker.
 */
export const skillTexts = {
  skillErrNoSkillMd: ['没有找到技能：其中没有 SKILL.md 文件。', 'There is no skill in it: no SKILL.md file was found.'],
  skillErrUnknownSource: [
    '无法识别来源。请输入文件夹、ZIP 文件、Git 仓库地址或 npm 包名。',
    'This source is not known. Enter a folder, a ZIP file, the address of a Git repository or the name of an npm package.',
  ],
  skillErrTooLarge: [
    '技能太大：文件夹中超过 50,000 个文件，或链接指向的内容超过 1 GiB。',
    'The skill is too large: more than 50,000 files, or links to more than 1 GiB.',
  ],
  skillErrDownloadTooLarge: ['下载内容超过 256 MiB。', 'The download is larger than 256 MiB.'],
  skillErrDownloadStalled: [
    '下载中断：60 秒内没有收到数据。',
    'The download has stopped: no data arrived for 60 seconds.',
  ],
  skillErrProgramMissing: [
    '未找到 {program}。请先安装它，然后重试。',
    '{program} was not found. Install it, then try again.',
  ],
  skillErrClawhubNotFound: ['ClawHub 上没有这个技能。', 'ClawHub does not have this skill.'],
  skillErrClawhubDownloadFailed: ['无法从 ClawHub 下载技能：', 'The skill could not be downloaded from ClawHub:'],
  skillErrValueWithLineBreak: [
    '设置的名称和值不能包含换行。',
    'Names and values of settings must not contain line breaks.',
  ],
} as const;

export const t = translator(skillTexts);
