export { splitAttachmentLines } from './attachmentLines';
export * from './mediaMentions';
export {
  type CoworkPromptPayload,
  type CoworkPromptPayloadFailure,
  CoworkPromptPayloadFailureCode,
  describePayloadFailure,
  prepareCoworkPromptPayload,
} from './promptPayload';
