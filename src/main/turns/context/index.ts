export { type ContinuityContext, createContinuityContext } from './continuityContext';
