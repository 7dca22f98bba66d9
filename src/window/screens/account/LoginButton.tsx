/*
 * Shows nothing while the sign-in state loads, then a login button, and once signed in a trigger
 * that opens the account menu. The state comes from the store, while useFinalReward holds whether
 * the reward dialog is open and its claim running. The menu entry opens that dialog, which is
 * rendered beside the menu and not inside it, so it does not depend on the menu's content.
 */
import { authService } from '@window/services/auth';
import { t } from '@window/services/i18n';
import { useAppSelector } from '@window/state/store';
import { Menu } from '@window/widgets';
import { useState } from 'react';
import { reportAccountMenuAction } from './analytics';
import { CreditsFinalRewardModal } from './CreditsFinalRewardModal';
import { UserAvatarIcon } from './UserAvatarIcon';
import { UserMenu } from './UserMenu';
import { useFinalReward } from './useFinalReward';

/**
 * Shared by the login button and the menu trigger, so the row keeps its shape when the user signs
 * in.
 */
const FACE =
  'flex h-8 w-full min-w-0 items-center gap-2.5 rounded-md px-2 text-left transition-colors hover:bg-surface-hover';

interface LoginButtonProps {
  /** Width of the sidebar in pixels, which posters leave free. */
  contentLeftOffset?: number;
}

/** Signs the user in, and afterwards opens the menu of their account. */
export function LoginButton({ contentLeftOffset }: LoginButtonProps) {
  const { isLoading, isLoggedIn, user, codingPlanAccount } = useAppSelector(({ auth }) => auth);
  const finalReward = useFinalReward();
  // Has to stay below the hooks, which must run in the same order at every render.
  if (isLoading) return null;
  if (!isLoggedIn) {
    return (
      <button type="button" onClick={logIn} className={FACE}>
        <UserAvatarIcon className="size-5 shrink-0" />
        <span className="truncate">{codingPlanAccount?.name ?? t('login')}</span>
      </button>
    );
  }

  const changeOpen = (isOpen: boolean) => {
    reportAccountMenuAction(isOpen ? 'open_menu' : 'close_menu');
    // Not awaited: the menu opens at once with the stored state and follows when the store
    // changes.
    if (isOpen) void authService.refreshAuthState();
  };
  return (
    <>
      <Menu
        side="top"
        label={t('myAccount')}
        onOpenChange={changeOpen}
        trigger={
          <button type="button" className={FACE}>
            <Avatar url={user?.avatarUrl} />
            <span className="truncate">{t('myAccount')}</span>
          </button>
        }
      >
        <UserMenu onOpenFinalReward={finalReward.open} />
      </Menu>
      {finalReward.isOpen && finalReward.reward && (
        <CreditsFinalRewardModal
          reward={finalReward.reward}
          loading={finalReward.isClaiming}
          contentLeftOffset={contentLeftOffset}
          onClose={finalReward.close}
          onClaim={finalReward.claim}
        />
      )}
    </>
  );
}

async function logIn(): Promise<void> {
  // The login is awaited before the report is called, so the report reads the store as it is after
  // the attempt.
  reportAccountMenuAction('login', (await authService.login()) ? 'success' : 'failed');
}

function Avatar({ url }: { url?: string }) {
  // Remembers the address that failed and not a mere flag, so a new picture address gets its own
  // try.
  const [failedUrl, setFailedUrl] = useState<string>();
  if (!url || url === failedUrl) return <UserAvatarIcon className="size-5 shrink-0" />;
  return (
    <img
      src={url}
      alt=""
      draggable={false}
      onError={() => setFailedUrl(url)}
      className="size-5 shrink-0 rounded-full object-cover"
    />
  );
}
