export const SKILL_FILE_NAME = 'SKILL.md';

/** Old and new versions lie beside a skill's folder while it is replaced, and what could not be deleted stays there. */
const LEFTOVER = /\.(upgrading|incoming|deleted\.\d+)$/;

/** Whether a folder of this name can be a skill. Both programs leave out the same ones. */
export const canBeSkill = (folderName: string) => !LEFTOVER.test(folderName);
