import { translator } from '@main/ground/i18n';

export const accountTexts = {
  authPlanFree: ['免费版', 'Free'],
  authPlanStandard: ['标准版', 'Standard'],
} as const;

export const t = translator(accountTexts);
