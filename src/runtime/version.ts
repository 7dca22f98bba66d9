/** Set by the build. */
declare const RUNTIME_VERSION: string | undefined;

export const runtimeVersion = typeof RUNTIME_VERSION === 'string' ? RUNTIME_VERSION : 'source';
