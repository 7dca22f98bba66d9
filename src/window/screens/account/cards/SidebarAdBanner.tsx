/*
 * Rotates through the current banners in one slot, each of them a link to a page. The hook at the
 * end loads the list once after mounting and owns it, while the component owns only the index and
 * a timer. The list shrinks when a picture fails to load and is emptied on dismissal, and with no
 * banner left nothing is drawn.
 */
import { getPortalInvitationUrl, openPortalUrl } from '@window/services/auth';
import { t } from '@window/services/i18n';
import { pageStorage } from '@window/services/pageStorage';
import { classNames, IconButton } from '@window/widgets';
import { X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { type ClientBanner, getSidebarBannerStorageKey, readBanners } from './banners';

const EACH_STAYS_MS = 5000;
/**
 * With more banners than dots, the last dot stands for all the rest: of five banners, positions 2,
 * 3 and 4 all light the third dot.
 */
const MAX_DOTS = 3;
const DISMISSED = '1';

/** The maker's current banners, one after the other. While hidden, they keep their place and nothing can reach them. */
export function SidebarAdBanner({ hidden = false }: { hidden?: boolean }) {
  const { banners, passOver, dismiss } = useBanners();
  const [index, setIndex] = useState(0);
  const count = banners.length;
  useEffect(() => {
    // No timer runs while hidden or with fewer than two banners. A change of either value starts a
    // new one, so a banner that comes back into view gets its full five seconds.
    if (hidden || count < 2) return;
    const timer = setInterval(() => setIndex(shown => (shown + 1) % count), EACH_STAYS_MS);
    return () => clearInterval(timer);
  }, [hidden, count]);

  // There may be fewer now.
  const position = index % count;
  // An index of 2 with two banners left gives position 0. With none left the position is NaN, the
  // lookup gives undefined and the component draws nothing.
  const banner = banners[position];
  if (!banner) return null;
  const { imageUrl, aspectRatio, linkUrl, activityDescription } = banner;
  return (
    <div inert={hidden} className={classNames('relative transition-opacity', hidden && 'opacity-0')}>
      <button
        type="button"
        onClick={() => void openPortalUrl(linkUrl || getPortalInvitationUrl())}
        className="block w-full overflow-hidden rounded-lg"
        style={{ aspectRatio }}
      >
        <img
          src={imageUrl}
          alt={activityDescription}
          draggable={false}
          onError={() => passOver(banner)}
          className="size-full object-cover"
        />
      </button>
      {count > 1 && (
        <div aria-hidden="true" className="pointer-events-none absolute inset-x-0 bottom-1.5 flex justify-center gap-1">
          {banners.slice(0, MAX_DOTS).map(({ imageUrl: key }, dot) => (
            <span
              key={key}
              className={classNames(
                'size-1.5 rounded-full bg-white shadow-sm',
                dot !== Math.min(position, MAX_DOTS - 1) && 'opacity-45',
              )}
            />
          ))}
        </div>
      )}
      <div className="absolute top-1 right-1">
        <IconButton
          label={t('close')}
          size="small"
          onClick={dismiss}
          className="size-5! rounded-full! bg-black/45 text-white! hover:bg-black/65!"
        >
          <X size={12} />
        </IconButton>
      </div>
    </div>
  );
}

/** The banners, unless the user has closed them. */
function useBanners() {
  const [storageKey, setStorageKey] = useState('');
  const [banners, setBanners] = useState<ClientBanner[]>([]);
  useEffect(() => {
    let isGone = false;
    window.desktopBridge.auth.getActiveClientBanners().then(
      answer => {
        const active = answer.success ? readBanners(answer.data) : [];
        const key = getSidebarBannerStorageKey(active);
        if (isGone || pageStorage.read(key) === DISMISSED) return;
        // The key covers the list as it was received. Banners passed over later do not change it,
        // so a dismissal is found again when the same list arrives next time.
        setStorageKey(key);
        setBanners(active);
      },
      () => {}, // then there are none
    );
    return () => {
      isGone = true;
    };
  }, []);
  return {
    banners,
    /** For a banner whose picture can't be loaded. */
    passOver: (banner: ClientBanner) => setBanners(all => all.filter(other => other !== banner)),
    dismiss() {
      pageStorage.write(storageKey, DISMISSED);
      setBanners([]);
    },
  };
}
