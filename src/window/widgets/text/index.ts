export { ColouredCode } from './code/ColouredCode';
export { formatContentSize } from './largeText';
export { createDirectoryResolver, type LocalPathResolver } from './links/localPaths';
export { MarkdownContent } from './MarkdownContent';
export { MessageCopyButton } from './MessageCopyButton';
export type { ImageClickHandler } from './markdown/components';
export { PlainText } from './PlainText';
export { reportConversationBlockAction } from './reportBlockAction';
export { useIsDark } from './useIsDark';
