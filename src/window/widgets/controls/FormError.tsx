/** Says at the end of a form why it was not accepted. */
export function FormError({ text }: { text?: string }) {
  if (!text) return null;
  return (
    <p role="alert" ref={bringIntoView} className="text-danger wrap-anywhere">
      {text}
    </p>
  );
}

/** The form may be longer than the window. */
function bringIntoView(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest' });
}
