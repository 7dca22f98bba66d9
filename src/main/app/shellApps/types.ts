import type { ShellAppInfo } from '@shared/app/bridge';

/** An application as reported by the system. The icon's path stays in the main process. */
export interface AppCandidate extends Omit<ShellAppInfo, 'icon'> {
  iconPath?: string;
}

export function defaultFirst(a: AppCandidate, b: AppCandidate): number {
  return Number(b.isDefault) - Number(a.isDefault) || a.name.localeCompare(b.name);
}
