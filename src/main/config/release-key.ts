/**
 * What installers are signed with: the public half of an Ed25519 key, as the base64 text of its DER-encoded
 * SubjectPublicKeyInfo (60 characters). A setting of a release, one for all editions. Until there is one, an installed
 * till says that its updates are not configured.
 */
export const UPDATE_PUBLIC_KEY_SPKI_BASE64 = "";
