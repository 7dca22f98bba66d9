const LINK = /\[([^\]]*)\]\((?:<[^>]*>|[^)]*)\)/g;

/** What the agent answered, for a single line: links only show their text. */
export const formatRunSummary = (answer: string): string => answer.replace(LINK, '$1').replace(/\*\*|^#+ /gm, '');
