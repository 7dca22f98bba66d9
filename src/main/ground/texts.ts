import { translator } from './i18n';

export const groundTexts = {
  archiveTooLarge: [
    '压缩包太大：解压后超过 1 GiB 或 50,000 个文件。',
    'The archive is too large: it unpacks to more than 1 GiB or 50,000 files.',
  ],
  serviceNotOffered: ['此服务尚未开放', 'This service is not available yet'],
  archiveLeadsOut: ['压缩包中有不允许的路径：{name}', 'The archive contains a path that is not allowed: {name}'],
} as const;

export const t = translator(groundTexts);
