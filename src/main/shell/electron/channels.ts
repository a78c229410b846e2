/** The preload script reports on this channel a navigation that it stopped itself. */
export const REFUSED_NAVIGATION = "shell:refused-navigation";
