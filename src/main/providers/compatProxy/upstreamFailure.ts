/** An answer that the provider itself reports as failed. The message contains its words. */
export class UpstreamFailure extends Error {}
