/*
 * Draws a standalone error page that keeps the window's title bar above the message. One button
 * relaunches the program through the desktop bridge. The other hands control back to the parent
 * through onOpenSettings and appears only where isOffered reports the desktop settings, so
 * elsewhere a relaunch is the one action on the page.
 */
import { isOffered } from '@window/services/capabilities';
import { t } from '@window/services/i18n';
import { Button } from '@window/widgets';
import { X } from 'lucide-react';
import { WindowTitleBar } from './titleBar/WindowTitleBar';

/** Shown instead of the frame. From here the user can repair the settings and restart. */
export function InitErrorScreen({ onOpenSettings }: { onOpenSettings(): void }) {
  return (
    <>
      <WindowTitleBar />
      <main className="flex h-full flex-col items-center justify-center gap-4 p-6 text-center">
        <span className="flex size-12 items-center justify-center rounded-full bg-danger text-primary-foreground">
          <X size={24} aria-hidden="true" />
        </span>
        <p role="alert" className="max-w-md">
          {t('initializationError')}
        </p>
        <div className="mt-2 flex gap-3">
          <Button look="primary" onClick={() => window.desktopBridge.appInfo.relaunch()}>
            {t('restartApp')}
          </Button>
          {isOffered('desktopSettings') && <Button onClick={onOpenSettings}>{t('openSettings')}</Button>}
        </div>
      </main>
    </>
  );
}
