/*
 * Defines the messages that a browser tab and the annotation layer over its page send each other.
 * Commands and events have channels of their own but share one message shape, which always carries
 * the identity of a batch. identifyBatch takes that identity from a batch, and isAboutSameBatch
 * compares it with the current one, so that a receiver can drop what an earlier document or batch
 * left behind.
 */
import type { ValueOf } from '../../valueOf';
import {
  type BrowserAnnotation,
  type BrowserAnnotationBatch,
  type BrowserAnnotationCapture,
  BrowserAnnotationProtocolVersion,
} from './records';

/** What the browser tab asks of the layer over the page. */
export const BrowserAnnotationGuestCommandType = {
  Start: 'start',
  Sync: 'sync',
  Focus: 'focus',
  PrepareCapture: 'prepare-capture',
  ResumeAfterCapture: 'resume-after-capture',
  Stop: 'stop',
  Clear: 'clear',
} as const;
export type BrowserAnnotationGuestCommandType = ValueOf<typeof BrowserAnnotationGuestCommandType>;

/** What the layer over the page tells the browser tab. */
export const BrowserAnnotationGuestEventType = {
  Ready: 'ready',
  Changed: 'changed',
  CaptureReady: 'capture-ready',
  CloseRequested: 'close-requested',
  Error: 'error',
} as const;
export type BrowserAnnotationGuestEventType = ValueOf<typeof BrowserAnnotationGuestEventType>;

export const BrowserAnnotationGuestChannel = {
  Command: 'crubel:browser-annotation:command',
  Event: 'crubel:browser-annotation:event',
} as const;

/**
 * The types below derive from this list, so a name added here also needs a text wherever a full
 * set of labels is built.
 */
export const BROWSER_ANNOTATION_LABELS = [
  'placeholder',
  'save',
  'cancel',
  'remove',
  'settings',
  'text',
  'textColor',
  'background',
  'opacity',
  'font',
  'fontSize',
  'fontWeight',
  'borderRadius',
  'borderColor',
  'borderWidth',
  'width',
  'height',
  'padding',
  'margin',
  'flexDirection',
  'justifyContent',
  'alignItems',
  'gap',
  'top',
  'right',
  'bottom',
  'left',
  'horizontal',
  'vertical',
  'horizontalReverse',
  'verticalReverse',
  'start',
  'center',
  'end',
  'spaceBetween',
  'spaceAround',
  'spaceEvenly',
  'stretch',
  'complexText',
] as const;
export type BrowserAnnotationLabel = (typeof BROWSER_ANNOTATION_LABELS)[number];
export type BrowserAnnotationGuestLabels = Record<BrowserAnnotationLabel, string>;

/** Says which document of which tab a message is about. */
export interface BrowserAnnotationIdentity {
  protocolVersion: number;
  browserTabId: string;
  documentId: string;
  navigationVersion: number;
  batchId: string;
}

/**
 * Only the identity, type and revision are required. The type does not tell the compiler which
 * optional fields come with it, so a receiver has to check that the one it needs is present.
 */
export interface BrowserAnnotationGuestMessage extends BrowserAnnotationIdentity {
  type: BrowserAnnotationGuestCommandType | BrowserAnnotationGuestEventType;
  revision: number;
  labels?: BrowserAnnotationGuestLabels;
  annotations?: BrowserAnnotation[];
  annotationId?: string;
  requestId?: string;
  capture?: BrowserAnnotationCapture;
  error?: string;
}

/**
 * The version comes from the constant, not from batch.version.
 */
export function identifyBatch(batch: BrowserAnnotationBatch): BrowserAnnotationIdentity {
  const { browserTabId, documentId, navigationVersion, id: batchId } = batch;
  return { protocolVersion: BrowserAnnotationProtocolVersion, browserTabId, documentId, navigationVersion, batchId };
}

/** Messages about another document or batch come too late. */
export function isAboutSameBatch(message: BrowserAnnotationIdentity, current: BrowserAnnotationIdentity): boolean {
  // All five must match: a message with navigationVersion 3 is refused when the current one is 4,
  // even if the batch id is the same. current.protocolVersion is not looked at.
  return (
    message.protocolVersion === BrowserAnnotationProtocolVersion &&
    message.browserTabId === current.browserTabId &&
    message.documentId === current.documentId &&
    message.navigationVersion === current.navigationVersion &&
    message.batchId === current.batchId
  );
}
