/**
 * The public key that verifies installers: Ed25519, as base64 of its DER-encoded SubjectPublicKeyInfo (60 characters).
 * It is set for a release and shared by all editions. While it is empty, an installed till reports that updates are not
 * configured.
 */
export const UPDATE_PUBLIC_KEY_SPKI_BASE64 = "";
