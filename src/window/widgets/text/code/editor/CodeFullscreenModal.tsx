export default function CodeFullscreenModal(_props: {
  code: string;
  lang?: string;
  onAction?(action: string, params: Record<string, string>): void;
  onClose(): void;
}) {
  return null;
}
