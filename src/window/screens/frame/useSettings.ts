import { configureApiService } from '@window/services/apiService';
import { isOffered } from '@window/services/capabilities';
import { configService } from '@window/services/config';
import { t } from '@window/services/i18n';
import { buildProviderModels } from '@window/services/models/providerModels';
import { focusComposerIfNothingElse, onWindowEvent, showToast } from '@window/services/windowEvents';
import { modelSlice } from '@window/state/modelSlice';
import { store } from '@window/state/store';
import { useEffect, useState } from 'react';

export interface SettingsRequest {
  /** Key of a settings tab. */
  initialTab?: string;
  /** Why the settings open, when the user did not ask for them. */
  notice?: string;
  /** Offered beside the notice. */
  onSignIn?(): void;
}

let lastRequestId = 0;

interface OpenSettings extends SettingsRequest {
  requestId: number;
  leaveRequestId?: number;
}

/** The settings over the window, and the latest request for them. */
export function useSettings() {
  const [request, setRequest] = useState<OpenSettings>();
  // A tested provider is stored even after the settings were closed.
  useEffect(() => onWindowEvent('config-updated', refreshAvailableModels), []);
  return {
    request,
    show: (wanted: SettingsRequest = {}) => {
      if (!isOffered('desktopSettings')) {
        showToast(t(wanted.initialTab === 'model' ? 'webNeedsModel' : 'webNeedsDesktopWindow'));
        return;
      }
      lastRequestId += 1;
      setRequest({ ...wanted, requestId: lastRequestId });
    },
    /** Closes them once the user has decided about changes that are not saved. */
    leave: () => {
      lastRequestId += 1;
      setRequest(open => open && { ...open, leaveRequestId: lastRequestId });
    },
    close: () => {
      setRequest(undefined);
      configureApiService();
      focusComposerIfNothingElse();
    },
  };
}

/** The chosen model stays selected as long as it is in the list. */
function refreshAvailableModels(): void {
  const { providers } = configService.getConfig();
  if (providers) store.dispatch(modelSlice.actions.setAvailableModels(buildProviderModels(providers)));
}
