/** Two sections of one stock count whose names share a key are the same section. */
export const countSectionNameKey = (name: string): string => name.trim().replace(/\s+/g, " ").toLowerCase();
