/*
 * Fills the window with the ways to get a model: signing in, setting up one's own, or both. The
 * login callback decides about the first and the desktopSettings capability about the second.
 * Where neither is available, a text explains that a model is needed. The first available way gets
 * the primary look and the focus.
 */
import { isOffered } from '@window/services/capabilities';
import { t } from '@window/services/i18n';
import { Button, classNames } from '@window/widgets';
import { useEffect, useRef } from 'react';

interface WelcomeDialogProps {
  /** True while another dialog covers it. */
  isCovered?: boolean;
  /** True while the user's account can't be reached. */
  isAccountAway?: boolean;
  /** Without it, the page does not mention signing in. */
  onLogin?(): void;
  /**
   * Can be called only where the settings are offered, since its button is missing elsewhere.
   */
  onCustomModel(): void;
}

/** The first page of a fresh installation. It stays until a way to a model is chosen. */
export function WelcomeDialog({ isCovered = false, isAccountAway, onLogin, onCustomModel }: WelcomeDialogProps) {
  // Shared by two buttons but attached to one at a time: to the login button if there is one,
  // otherwise to the button for a custom model. It stays null when neither is drawn.
  const mainButton = useRef<HTMLButtonElement>(null);
  // Runs on mounting and whenever the cover comes or goes. Hidden elements can't take the focus,
  // so it waits until the page is visible again and then returns the focus to the main button.
  useEffect(() => {
    if (!isCovered) mainButton.current?.focus();
  }, [isCovered]);

  // While covered, the content is hidden but keeps its place, and its buttons leave the tab order.
  // The section's background stays, so the program behind it does not show through.
  return (
    <section className="fixed inset-0 z-40 bg-linear-to-b from-primary/7 to-transparent to-60% bg-surface">
      <div
        className={classNames(
          'flex h-full flex-col items-center justify-center gap-8 p-6',
          isCovered ? 'invisible' : 'animate-appear',
        )}
      >
        <header className="flex w-[420px] max-w-full flex-col items-center text-center">
          <img
            src="/logo.png"
            alt="Kelvra Vorlo Code"
            width={72}
            height={72}
            draggable={false}
            className="rounded-[17px]"
          />
          <h1 className="mt-5 text-heading font-semibold">{t('welcomeTitle')}</h1>
          <p className="mt-1 text-text-secondary">{t('welcomeSubtitle')}</p>
        </header>
        <div className="flex w-[320px] max-w-full flex-col gap-3">
          {isAccountAway && <p className="text-center text-small text-text-muted">{t('authUnavailable')}</p>}
          {onLogin && (
            <>
              <p className="flex items-center justify-center gap-1.5 text-small text-text-muted">
                <img src="/love.png" alt="" width={16} height={16} />
                {t('welcomePromo')}
              </p>
              <div className="relative">
                <Button ref={mainButton} look="primary" onClick={onLogin} className="h-11! w-full">
                  {t('welcomeLogin')}
                </Button>
                <img
                  src="/hand.png"
                  alt=""
                  width={41}
                  height={55}
                  className="pointer-events-none absolute -bottom-8 -left-4"
                />
              </div>
            </>
          )}
          {isOffered('desktopSettings') ? (
            <Button
              ref={onLogin ? undefined : mainButton}
              look={onLogin ? 'plain' : 'primary'}
              size="large"
              onClick={onCustomModel}
              className="w-full"
            >
              {t('welcomeCustomModel')}
            </Button>
          ) : (
            !onLogin && <p className="text-center text-text-secondary">{t('webNeedsModel')}</p>
          )}
        </div>
      </div>
    </section>
  );
}
