/*
 * Ties the mail accounts page to its tab in the settings and to the shortcut action for it.
 */
import { ShortcutAction } from '@shared/app/shortcuts';
import { Mail } from 'lucide-react';
import type { SettingsPage } from '../page';
import { EmailSkillConfig } from './EmailSkillConfig';

export const email: SettingsPage = {
  key: 'email',
  label: 'emailTab',
  icon: <Mail size={16} />,
  order: 80,
  Page: EmailSkillConfig,
  shortcuts: [ShortcutAction.OpenSettingsEmail],
};
