export const FRAME_WORLD = 'workbench-frame';
export const FRAME_BINDING = 'tellWorkbenchFrame';

/** What the user does in a frame that concerns the window around it. */
export const FrameReport = { Pressed: 'pressed', Reload: 'reload', Back: 'back', Forward: 'forward' } as const;
export type FrameReport = (typeof FrameReport)[keyof typeof FrameReport];

/** An attribute with the id of a frame whose page has a session of its own. We hear of the user's clicks there. */
export const FOREIGN_FRAME = 'data-foreign';
