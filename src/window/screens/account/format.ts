import { getLanguage } from '@window/services/i18n';

export const formatCredits = (credits: number): string =>
  new Intl.NumberFormat(getLanguage(), { maximumFractionDigits: 1 }).format(credits);

/** Takes an ISO text. Whatever is no date stays as it is. */
export function formatDate(moment: string): string {
  const date = new Date(moment);
  if (Number.isNaN(date.getTime())) return moment;
  return new Intl.DateTimeFormat(getLanguage(), { dateStyle: 'medium' }).format(date);
}

/** The day as it is written, whatever the time zone: a campaign ends on the same day for everybody. */
export function formatExpiry(expiresAt: string): string {
  const [day = ''] = expiresAt.split('T');
  const [year, month, date] = day.split('-');
  if (!year || !month || !date) return day || expiresAt;
  return getLanguage() === 'zh' ? `${Number(month)}月${Number(date)}日` : `${year}-${month}-${date}`;
}
