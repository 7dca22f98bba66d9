/** Agents and tool servers write one tool's name in many ways: Read_File, "read file", readfile. */
export const normalizeToolName = (name: string): string => name.toLowerCase().replace(/[\s_]+/g, '');
