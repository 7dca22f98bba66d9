/*
 * Finds out whether keys are already taken, by comparing signatures instead of the stored texts.
 */
import { ShortcutAction } from '@shared/app/shortcuts';
import { getShortcutConflictSignature, type ShortcutOptions } from './shortcut';

/** Returns another action that the same keys trigger. */
export function findConflictingAction(
  action: ShortcutAction,
  shortcut: string,
  shortcuts: Readonly<Record<string, string>>,
  options: ShortcutOptions,
): ShortcutAction | undefined {
  const signature = getShortcutConflictSignature(shortcut, options);
  // Without this return, an empty shortcut would clash with each unset one, since both signatures
  // are undefined.
  if (!signature) return undefined;
  return Object.values(ShortcutAction).find(
    other => other !== action && getShortcutConflictSignature(shortcuts[other] ?? '', options) === signature,
  );
}
