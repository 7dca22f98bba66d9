import { Component, type ReactNode, type RefObject } from 'react';

interface KeepPlaceProps {
  scroller: RefObject<HTMLElement | null>;
  /** How many messages of the session come before those that are drawn. */
  messagesOffset: number;
  messageCount: number;
  children: ReactNode;
}

interface Place {
  messageId: string;
  place: DOMRect;
}

/** Keeps the reader's position while messages come or go above it. */
export class KeepPlace extends Component<KeepPlaceProps> {
  override getSnapshotBeforeUpdate({ messagesOffset, messageCount }: KeepPlaceProps): Place[] | null {
    const scroller = this.props.scroller.current;
    const isSame = messagesOffset === this.props.messagesOffset && messageCount === this.props.messageCount;
    if (!scroller || isSame) return null;
    const { top } = scroller.getBoundingClientRect();
    return [...scroller.querySelectorAll<HTMLElement>('[data-message-id]')]
      .map(message => ({ messageId: message.dataset.messageId!, place: message.getBoundingClientRect() }))
      .filter(({ place }) => place.bottom > top);
  }

  /**
   * Tries several elements, since the topmost may disappear: a tool result is merged into its call when that is loaded.
   */
  override componentDidUpdate(_props: KeepPlaceProps, _state: unknown, places: Place[] | null) {
    const scroller = this.props.scroller.current!;
    for (const { messageId, place } of places ?? []) {
      const message = scroller.querySelector(`[data-message-id="${CSS.escape(messageId)}"]`);
      if (!message) continue;
      scroller.scrollTop += message.getBoundingClientRect().top - place.top;
      return;
    }
  }

  override render() {
    return this.props.children;
  }
}
