import {
  BrowserAnnotationGuestChannel,
  BrowserAnnotationGuestCommandType,
  type BrowserAnnotationGuestMessage,
  BrowserAnnotationProtocolVersion,
} from '@shared/cowork/browserAnnotations';
import { Annotator } from './Annotator';
import { guestHost } from './host';
import { HEARD_EVENTS, PageEvents } from './PageEvents';

// Runs in every page that the browser tab shows, and does nothing until the user begins to annotate it.

let annotator: Annotator | undefined;
let pageEvents: PageEvents | undefined;

function stop(): void {
  annotator?.stop();
  pageEvents?.release();
  annotator = undefined;
  pageEvents = undefined;
}

guestHost.listen(received => {
  const { channel, message } = received as { channel: string; message: BrowserAnnotationGuestMessage };
  if (channel !== BrowserAnnotationGuestChannel.Command) return;
  if (message.protocolVersion !== BrowserAnnotationProtocolVersion) return;
  if (message.type === BrowserAnnotationGuestCommandType.Start) {
    stop();
    annotator = new Annotator(message, event => {
      guestHost.send({ channel: BrowserAnnotationGuestChannel.Event, message: event });
    });
    pageEvents = new PageEvents(annotator);
  } else if (message.type === BrowserAnnotationGuestCommandType.Stop) {
    if (annotator?.isAbout(message)) stop();
  } else {
    annotator?.hear(message);
  }
});

// Registered before any script of the page, or its own listeners would be asked first.
for (const type of HEARD_EVENTS) {
  addEventListener(type, event => pageEvents?.hear(event), { capture: true, passive: isPassive(type) });
}
addEventListener('resize', () => annotator?.redraw());

/** Scrolling must not wait for us. */
function isPassive(type: string): boolean {
  return type === 'wheel' || type.startsWith('touch');
}
