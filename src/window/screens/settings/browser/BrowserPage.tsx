import { defaultBrowserWebAccessConfig } from '@shared/browser/webAccess';
import { useAppSettings } from '../useStoredSettings';
import { BrowserWebAccessSettings } from './BrowserWebAccessSettings';

export function BrowserPage() {
  const [{ browserWebAccess = defaultBrowserWebAccessConfig }, change] = useAppSettings();
  return <BrowserWebAccessSettings value={browserWebAccess} onChange={value => change({ browserWebAccess: value })} />;
}
