/*
 * Describes the coding plan page for the settings dialog, which leaves it out while no account
 * service is set.
 */
import { Gauge } from 'lucide-react';
import type { SettingsPage } from '../page';
import { CodingPlanSettingsSection } from './CodingPlanSettingsSection';

export const codingPlan: SettingsPage = {
  key: 'codingPlan',
  label: 'codingPlanTab',
  icon: <Gauge size={16} />,
  order: 50,
  Page: CodingPlanSettingsSection,
  shortcuts: [],
  needsAccountService: true,
};
