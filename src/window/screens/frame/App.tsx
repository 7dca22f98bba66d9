/*
 * Root of the window: starts the program and then shows either the frame or an error screen. The
 * settings are held here and not in the frame, because the error screen has to open them too, when
 * there is no frame. Dialog, startup overlay and toasts are siblings of both.
 */
import { useLanguage } from '@window/services/i18n';
import { ToastHost } from '@window/widgets';
import { useEffect, useRef, useState } from 'react';
import { SettingsDialog } from '../settings';
import { EngineStartupOverlay } from './engine/EngineStartupOverlay';
import { Frame } from './Frame';
import { InitErrorScreen } from './InitErrorScreen';
import { initializeApp, type StartedApp } from './startUp/initializeApp';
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
          leaveRequestId={settings.request.leaveRequestId}
          notice={settings.request.notice}
          onSignIn={settings.request.onSignIn}
          enterpriseConfig={startUp.state === 'started' ? startUp.enterpriseConfig : undefined}
          onClose={settings.close}
        />
      )}
      <EngineStartupOverlay bootstrapping={startUp.state === 'starting'} />
      <ToastHost />
    </>
  );
}

/**
 * The state field tells the variants apart: what StartedApp holds can be read only after a check
 * for 'started'.
 */
type StartUp = { state: 'starting' } | { state: 'failed' } | ({ state: 'started' } & StartedApp);

/** Starts once for the life of the window. After a failure the user relaunches the program. */
function useStartUp(): StartUp {
  const [startUp, setStartUp] = useState<StartUp>({ state: 'starting' });
  // React's strict mode runs a mount effect twice in development. The ref outlasts that and keeps
  // initializeApp from running again.
  const hasBegun = useRef(false);

  useEffect(() => {
    if (hasBegun.current) return;
    hasBegun.current = true;
    // Either outcome leaves 'starting' for good, which also ends the bootstrapping of the overlay.
    initializeApp().then(
      app => setStartUp({ state: 'started', ...app }),
      () => setStartUp({ state: 'failed' }),
    );
  }, []);

  return startUp;
}
