/*
 * Compares the shortcuts before and after a save and reports counts, or nothing if no value
 * differs. A missing entry and an empty text count as the same.
 */
import type { AppConfig } from '@shared/app/appConfig';
import { defaultShortcuts } from '@shared/app/shortcuts';
import { reportAnalytics } from '@window/services/analytics';

/** Tells how many shortcuts were changed, never which keys they have. */
export function reportShortcutSettings({ shortcuts: old = {} }: AppConfig, { shortcuts: current = {} }: AppConfig) {
  const defaults: Record<string, string> = defaultShortcuts;
  // Joins the keys of all three records, so that an action found in just one of them still counts,
  // and counts once.
  const actions = Object.keys({ ...defaults, ...old, ...current });
  const count = (isMeant: (action: string) => boolean) => actions.filter(isMeant).length;
  const differsFrom = (other: Record<string, string>) => (action: string) =>
    (current[action] ?? '') !== (other[action] ?? '');

  const changedCount = count(differsFrom(old));
  if (changedCount === 0) return;
  // Blank texts count as disabled too: of 20 actions with 3 blank or missing, 17 are configured.
  const disabledCount = count(action => !current[action]?.trim());
  void reportAnalytics({
    action: 'vudizizad_shortcut_setting_changed',
    changedCount,
    configuredCount: actions.length - disabledCount,
    disabledCount,
    resetToDefault: !actions.some(differsFrom(defaults)),
  });
}
