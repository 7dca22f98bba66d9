const twoDigits = (value: number) => String(value).padStart(2, '0');

/** "2026/01/31 09:05" in local time; nothing for what is no time. */
export function formatMessageDateTime(time: number): string {
  const date = new Date(time);
  if (Number.isNaN(date.getTime())) return '';
  const day = [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join('/');
  return `${day} ${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
}
