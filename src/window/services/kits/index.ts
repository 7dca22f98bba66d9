export { reportKitAction } from './analytics';
export * from './capabilities';
export { kitService } from './kitService';
export { clearSelection, selectionForTurn } from './selectionForTurn';
