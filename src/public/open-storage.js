// The browser opens the folder of all local databases with the first request about them. For a shop of several years
// that takes as long as loading the program, so it is asked for something here, while the program is on its way.
// A failure is reported when the program opens its own database.
indexedDB.databases().catch(() => {});
