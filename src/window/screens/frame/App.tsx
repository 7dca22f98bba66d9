import { coworkService } from '@window/services/cowork';
import { t, useLanguage } from '@window/services/i18n';
import { ToastHost } from '@window/widgets';
import { useRef, useState } from 'react';
import { RequestDialogs, useRequests } from '../requests';
import { SettingsDialog } from '../settings';
import { Sidebar } from '../sidebar';
import { CoworkView } from './cowork/CoworkView';
import { refreshAvailableModels, type SettingsRequest } from './settingsRequest';
import { useStartUp } from './startUp/useStartUp';

export function App() {
  useLanguage();
  const startUp = useStartUp();
  const [settings, setSettings] = useState<SettingsRequest & { requestId: number }>();
  const lastRequest = useRef(0);
  const requests = useRequests();

  const showSettings = (request: SettingsRequest = {}) => {
    lastRequest.current += 1;
    setSettings({ ...request, requestId: lastRequest.current });
  };
  const closeSettings = () => {
    setSettings(undefined);
    refreshAvailableModels();
  };

  if (startUp.state === 'starting') return null;
  return (
    <>
      <div className="flex h-full">
        <Sidebar
          onNewTask={() => coworkService.clearSession({ restoreAgentSkills: true })}
          onOpenSettings={() => showSettings()}
        />
        <main className="min-w-0 flex-1">
          <CoworkView
            onRequestAppSettings={({ initialTab, noticeI18nKey, noticeExtra }) =>
              showSettings({ initialTab, notice: [t(noticeI18nKey), noticeExtra].filter(Boolean).join(' ') })
            }
          />
        </main>
      </div>
      {settings && (
        <SettingsDialog
          initialTab={settings.initialTab}
          initialTabRequestId={settings.requestId}
          notice={settings.notice}
          onClose={closeSettings}
        />
      )}
      <RequestDialogs requests={requests} />
      <ToastHost />
    </>
  );
}
