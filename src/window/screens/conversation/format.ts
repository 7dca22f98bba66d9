const twoDigits = (value: number) => String(value).padStart(2, '0');

/** "2026/01/31 09:05" in local time; nothing for what is no time. */
export function formatMessageDateTime(time: number): string {
  const date = new Date(time);
  if (Number.isNaN(date.getTime())) return '';
  const day = [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join('/');
  return `${day} ${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
}

/** "999", "1.5k", "2M". */
export function formatTokenCount(count: number): string {
  const shorten = (unit: number) => `${Math.round((count / unit) * 10) / 10}`;
  if (count >= 1_000_000) return `${shorten(1_000_000)}M`;
  return count >= 1000 ? `${shorten(1000)}k` : `${count}`;
}
