export { SETTINGS_PAGES } from './pages';
export { SettingsDialog } from './SettingsDialog';
