const pad = (value: number, width = 2) => String(value).padStart(width, '0');

/** `2024-05-01`, the local calendar date. */
export function formatLocalDate(date = new Date()): string {
  return `${date.getFullYear()}-${pad(date.getMonth() + 1)}-${pad(date.getDate())}`;
}

/** `2024-05-01T18:00:00.000+08:00`, local time with its offset from UTC. */
export function formatLocalTimestamp(date = new Date()): string {
  const offset = -date.getTimezoneOffset();
  const time = `${pad(date.getHours())}:${pad(date.getMinutes())}:${pad(date.getSeconds())}.${pad(date.getMilliseconds(), 3)}`;
  const zone = `${offset < 0 ? '-' : '+'}${pad(Math.floor(Math.abs(offset) / 60))}:${pad(Math.abs(offset) % 60)}`;
  return `${formatLocalDate(date)}T${time}${zone}`;
}

/** The prefix of log lines about the gateway's start, stop and configuration. */
export const gwDiagTs = () => `[GW-RESTART-DIAG] ${formatLocalTimestamp()}`;

/** Returns "20250131-080509", for names of files. */
export function formatFileStamp(date = new Date()): string {
  const day = `${date.getFullYear()}${pad(date.getMonth() + 1)}${pad(date.getDate())}`;
  return `${day}-${pad(date.getHours())}${pad(date.getMinutes())}${pad(date.getSeconds())}`;
}
