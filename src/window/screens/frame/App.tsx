import { useLanguage } from '@window/services/i18n';
import { ToastHost } from '@window/widgets';
import { SettingsDialog } from '../settings';
import { EngineStartupOverlay } from './engine/EngineStartupOverlay';
import { Frame } from './Frame';
import { InitErrorScreen } from './InitErrorScreen';
import { useStartUp } from './startUp/useStartUp';
import { useSettings } from './useSettings';

export function App() {
  useLanguage(); // redraws everything when the language changes
  const startUp = useStartUp();
  const settings = useSettings();
  return (
    <>
      {startUp.state === 'started' && <Frame hasAgreedToPrivacy={startUp.hasAgreedToPrivacy} settings={settings} />}
      {startUp.state === 'failed' && <InitErrorScreen onOpenSettings={() => settings.show()} />}
      {settings.request && (
        <SettingsDialog
          initialTab={settings.request.initialTab}
          initialTabRequestId={settings.request.requestId}
          notice={settings.request.notice}
          onClose={settings.close}
        />
      )}
      <EngineStartupOverlay bootstrapping={startUp.state === 'starting'} />
      <ToastHost />
    </>
  );
}
