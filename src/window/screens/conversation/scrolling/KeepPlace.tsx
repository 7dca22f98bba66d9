import { Component, type ReactNode, type RefObject } from 'react';

interface KeepPlaceProps {
  scroller: RefObject<HTMLElement | null>;
  /** How many messages of the session come before those that are drawn. */
  messagesOffset: number;
  children: ReactNode;
}

interface Place {
  messageId: string;
  top: number;
}

/** What is being read stays where it is while earlier messages come in above it. */
export class KeepPlace extends Component<KeepPlaceProps> {
  override getSnapshotBeforeUpdate({ messagesOffset }: KeepPlaceProps): Place | null {
    const scroller = this.props.scroller.current;
    if (!scroller || messagesOffset <= this.props.messagesOffset) return null;
    const { top } = scroller.getBoundingClientRect();
    const messages = [...scroller.querySelectorAll<HTMLElement>('[data-message-id]')];
    const read = messages.find(message => message.getBoundingClientRect().bottom > top);
    return read ? { messageId: read.dataset.messageId!, top: read.getBoundingClientRect().top } : null;
  }

  override componentDidUpdate(_props: KeepPlaceProps, _state: unknown, place: Place | null) {
    const scroller = this.props.scroller.current;
    const message = place && scroller?.querySelector(`[data-message-id="${CSS.escape(place.messageId)}"]`);
    if (message) scroller!.scrollTop += message.getBoundingClientRect().top - place.top;
  }

  override render() {
    return this.props.children;
  }
}
