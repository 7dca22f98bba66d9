import { MessageCopyButton } from '@window/widgets/text';

/** Opens a provider's page, or copies its address for another browser. */
export function PageAddress({ address }: { address: string }) {
  return (
    <p className="flex items-center gap-2">
      <button
        type="button"
        className="line-clamp-2 text-left text-primary wrap-anywhere hover:underline"
        onClick={() => void window.desktopBridge.shell.openExternal(address)}
      >
        {address}
      </button>
      <MessageCopyButton content={address} />
    </p>
  );
}
