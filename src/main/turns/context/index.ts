export { createContinuityContext } from './continuityContext';
