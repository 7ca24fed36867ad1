#include <algorithm>
#include <iterator>

#include "launcher/app/pages/Texts.h"
#include "platform/win/Dialog.h"
#include "platform/win/SystemTexts.h"

namespace launcher {

namespace {

struct Phrase {
    std::u16string_view english;
    const char16_t* own;
};

constexpr Phrase German[] = {
    // the window and its pages
    {u"Launcher", u"Launcher"},
    {u"&Support", u"&Hilfe"},
    {u"&Quit", u"&Beenden"},
    {u"&Next", u"&Weiter"},
    {u"Welcome", u"Willkommen"},
    {u"&User name", u"Ben&utzername"},
    {u"&Password", u"&Passwort"},
    {u"&Continent", u"&Kontinent"},
    {u"&Log In", u"&Anmelden"},
    {u"I'&m a New Player", u"Ich bin &neu hier"},
    {u"I &Forgot My Password", u"Passwort &vergessen"},
    {u"Maintain My &Account", u"Mein K&onto verwalten"},
    {u"Getting Ready", u"Gleich geht es los"},
    {u"Downloaded:", u"Geladen:"},
    {u"Time left:", u"Restzeit:"},
    {u"Agreement", u"Vereinbarung"},
    {u"I accept the a&greement.", u"Ich &stimme der Vereinbarung zu."},
    {u"Worlds", u"Welten"},
    {u"Create &Desktop Shortcut", u"&Verknüpfung auf den Desktop legen"},
    {u"Failure", u"Fehler"},
    {u"Warning", u"Warnung"},
    {u"Info", u"Hinweis"},

    // logging in
    {u"Logging in...", u"Du wirst angemeldet ..."},
    {u"Unhandled Login Error: %s", u"Die Anmeldung ist misslungen: %s"},
    {u"Lost Connection", u"Die Verbindung ist abgerissen."},
    {u"Can't Access Authentication Server", u"Der Anmeldedienst ist nicht zu erreichen."},
    {u"The Authentication server is unreachable.", u"Der Anmeldedienst ist nicht zu erreichen."},
    {u"Incorrect user name or password", u"Benutzername oder Passwort stimmt nicht."},
    {u"User Unknown", u"Diesen Benutzer kennt niemand."},
    {u"Host Unknown", u"Diesen Server kennt niemand."},
    {u"That account has been temporarily suspended.", u"Dieses Konto ist zurzeit gesperrt."},
    {u"The authentication attempt failed because no valid subscription for the named account was found.",
     u"Die Anmeldung ist misslungen: Zu diesem Konto gehört kein gültiges Abonnement."},
    {u"The authentication attempt failed due to a parental control restriction.",
     u"Die Anmeldung ist misslungen: Der Jugendschutz erlaubt sie gerade nicht."},
    {u"The authentication attempt failed, please try again later.",
     u"Die Anmeldung ist misslungen. Bitte versuche es später noch einmal."},
    {u"The authentication attempt failed because the server failed to generate a valid ticket.",
     u"Die Anmeldung ist misslungen: Der Server konnte keinen gültigen Schein ausstellen."},
    {u"An error was encountered while the server was interacting with its database.",
     u"Der Server erreicht seine Datenbank nicht."},
    {u"An unexpected error occurred while trying to store the Sorn ticket sent from the server.",
     u"Der Schein, den der Server geschickt hat, ließ sich nicht speichern."},
    {u"The account name or password was not recognised.\n\nChoose Retry to type them again. An account of the former "
     u"account service must first be moved to Brasken's billing system.",
     u"Kontoname oder Passwort stimmt nicht.\n\nWähle „Noch einmal“, um beides neu einzugeben. Ein Konto des früheren "
     u"Dienstes muss erst zu Brasken umziehen."},
    {u"Invalid Account Name or Password", u"Kontoname oder Passwort stimmt nicht"},
    {u"Retry", u"Noch einmal"},
    {u"Move My Account", u"Konto umziehen"},
    {u"North America", u"Nordamerika"},
    {u"Europe", u"Europa"},
    {u"Shadow", u"Schatten"},

    // patches
    {u"Client File Patching", u"Das Spiel wird auf den neuesten Stand gebracht"},
    {u"Checking for Patches...", u"Es wird nachgesehen, was neu ist ..."},
    {u"Patch Failed", u"Das ist misslungen"},
    {u"%d KB of %d total KB", u"%d KB von %d KB"},
    {u"%d hour(s), %d minute(s), %d second(s)", u"%d Std., %d Min., %d Sek."},
    {u"%d minute(s), %d second(s)", u"%d Min., %d Sek."},
    {u"%d second(s)", u"%d Sek."},
    {u"Could Not Self Patch: %s", u"Der Launcher konnte sich nicht erneuern: %s"},
    {u"No Patch Server Found.", u"Es ist kein Server zu finden, der das Spiel erneuert."},
    {u"A problem occured while patching: %s", u"Beim Erneuern ist etwas misslungen: %s"},
    {u"The DovMendClient.dll could not be loaded.", u"Die Bibliothek DovMendClient.dll ließ sich nicht laden."},
    {u"The selfpatch.dll could not be loaded.", u"Die Bibliothek selfpatch.dll ließ sich nicht laden."},
    {u"Patching failed because your hard disk is full.",
     u"Das Spiel ließ sich nicht erneuern: Auf der Festplatte ist kein Platz mehr."},
    {u"Patching failed because you have no permission to write in the application directory. Please ask whoever "
     u"installed the game.",
     u"Das Spiel ließ sich nicht erneuern: Du darfst nicht in seinen Ordner schreiben. Bitte frag, wer es installiert "
     u"hat."},
    {u"Patching failed due to an invalid iteration list on server.",
     u"Das Spiel ließ sich nicht erneuern: Die Liste des Servers ist ungültig."},
    {u"Patching failed due to an invalid product code being sent to server.",
     u"Das Spiel ließ sich nicht erneuern: Der Server kennt dieses Spiel nicht."},
    {u"Patching failed because a file failed to decrypt correctly.",
     u"Das Spiel ließ sich nicht erneuern: Eine Datei ließ sich nicht entschlüsseln."},
    {u"Patching failed because a downloaded file was corrupted.",
     u"Das Spiel ließ sich nicht erneuern: Eine Datei kam beschädigt an."},
    {u"A data file of the game is damaged. Please re-install the game.",
     u"Eine Datendatei des Spiels ist beschädigt. Bitte installiere das Spiel neu."},
    {u"The patch cannot replace files that are in use. Please close the game, then start the launcher again.",
     u"Dateien, die in Gebrauch sind, lassen sich nicht ersetzen. Bitte beende das Spiel und starte den Launcher noch "
     u"einmal."},
    {u"A replacement launcher must be downloaded. This could take a few minutes.",
     u"Ein neuer Launcher wird geladen. Das kann einige Minuten dauern."},
    {u"Downloading of new launcher failed. Please try again in a few minutes.",
     u"Der neue Launcher ließ sich nicht laden. Bitte versuche es in ein paar Minuten noch einmal."},
    {u"The launcher has been patched and needs to be restarted.",
     u"Der Launcher ist erneuert und muss noch einmal gestartet werden."},
    {u"The networking system of the client DLL doesn't match the one used by the server.",
     u"Der Server spricht eine andere Fassung der Netzwerksprache als dieses Programm."},

    // files and pages
    {u"en", u"de"},
    {u"ZR2_Eula.rtf", u"ZR2_Eula_German.rtf"},

    // the agreement
    {u"The agreement comes with the game, and is missing. Please re-install the game to read it.",
     u"Die Vereinbarung gehört zum Spiel, aber sie fehlt. Bitte installiere das Spiel neu, um sie zu lesen."},

    // worlds, and the way into the game
    {u"World", u"Welt"},
    {u"Status", u"Offen"},
    {u"Description", u"Beschreibung"},
    {u"Please choose a world from the list below.", u"Bitte wähle eine Welt aus."},
    {u"Select a World", u"Wähle eine Welt"},
    {u"Select a world first!", u"Wähle erst eine Welt aus."},
    {u"Characters", u"Figuren"},
    {u"Select a character first!", u"Wähle erst eine Figur aus."},
    {u"Entering %s...", u"Es geht nach %s ..."},
    {u"Game server is not online currently.", u"Diese Welt ist zurzeit geschlossen."},
    {u"Your account has no worlds on this continent.", u"Dein Konto hat auf diesem Kontinent keine Welten."},
    {u"Your account has no worlds.", u"Dein Konto hat keine Welten."},
    {u"Player vs. Player World", u"Spieler gegen Spieler"},
    {u"Kingdom vs. Kingdom World", u"Reich gegen Reich"},
    {u"German speakers welcome here", u"Hier spricht man Deutsch"},
    {u"French speakers welcome here", u"Hier spricht man Französisch"},
    {u"The shortcut could not be put on your desktop.", u"Die Verknüpfung ließ sich nicht auf den Desktop legen."},
    {u"A shortcut on your desktop will lead to this world, with your account name filled in. Your password is not "
     u"stored.",
     u"Eine Verknüpfung auf dem Desktop wird in diese Welt führen. Dein Kontoname ist dann schon eingetragen; dein "
     u"Passwort wird nicht gespeichert."},
    {u"You must specify the path to the game client.", u"In den Einstellungen fehlt, wo das Spiel liegt."},
    {u"You must specify the game client's installation directory.",
     u"In den Einstellungen fehlt der Ordner des Spiels."},
    {u"Game Client Not Found", u"Das Spiel ist nicht zu finden."},
    {u"Could Not Start Game: %s", u"Das Spiel ließ sich nicht starten: %s"},
    {u"its options make no sense", u"seine Optionen ergeben keinen Sinn"},
    {u"its file may not be executed", u"seine Datei darf nicht ausgeführt werden"},

    // the launcher itself
    {u"Either another Launcher or the game is running!", u"Ein anderer Launcher läuft schon, oder das Spiel."},
    {u"Another process has control of patch resources!", u"Ein anderes Programm erneuert das Spiel gerade."},
    {u"Missing File: %s", u"Eine Datei fehlt: %s"},
    {u"Initialization Error: %s", u"Der Start ist misslungen: %s"},
    {u"Error: The file %s is corrupt or unreadable.\n\nPlease re-install the game to resolve the problem.",
     u"Die Datei %s ist beschädigt oder nicht zu lesen.\n\nBitte installiere das Spiel neu."},
    {u"Transition Error", u"Diese Seite ließ sich nicht verlassen."},
    {u"Invalid Launcher State", u"Diese Seite ließ sich nicht öffnen."},

    // the news, and questions
    {u"Loading the page\u2026", u"Die Seite wird geladen\u2026"},
    {u"The server takes long to answer. Still waiting\u2026", u"Der Server lässt sich Zeit. Bitte warte noch\u2026"},
    {u"This page cannot be shown", u"Diese Seite ist nicht zu sehen"},
    {u"Try again", u"Noch einmal versuchen"},
    {u"The server did not answer in time.", u"Der Server hat nicht rechtzeitig geantwortet."},
    {u"There is no connection to the server.", u"Der Server ist nicht zu erreichen."},
    {u"The server was not found, or the connection was lost.",
     u"Der Server ist nicht zu finden, oder die Verbindung ist abgerissen."},
    {u"It is of a kind that is not shown here.", u"Sie ist von einer Art, die hier nicht gezeigt wird."},
    {u"The server answered with the number %u.", u"Der Server hat mit der Nummer %u geantwortet."},
    {u"Cancel", u"Abbrechen"},

    // what results mean
    {u"something failed without a reason", u"etwas ist ohne Grund misslungen"},
    {u"the server does not answer", u"der Server antwortet nicht"},
    {u"the server speaks another version", u"der Server spricht eine andere Fassung"},
    {u"no server is named", u"kein Server ist genannt"},
    {u"the account or the ticket is wrong", u"das Konto oder sein Schein stimmt nicht"},
    {u"the server did not answer in time", u"der Server hat nicht rechtzeitig geantwortet"},
    {u"the server is full", u"der Server ist voll"},
    {u"the server lacks a file of its list", u"dem Server fehlt eine Datei seiner Liste"},
    {u"the patch library cannot be set up", u"die Bibliothek zum Erneuern lässt sich nicht einrichten"},
    {u"a file is missing", u"eine Datei fehlt"},
    {u"files may not be written there", u"dort darf nicht geschrieben werden"},
    {u"a file is in use by another program", u"ein anderes Programm benutzt eine Datei"},
    {u"the server's list of files makes no sense", u"die Dateiliste des Servers ergibt keinen Sinn"},
    {u"nobody knows the server's name", u"niemand kennt den Namen des Servers"},
    {u"the server cannot be reached", u"der Server ist nicht zu erreichen"},
    {u"the connection broke off", u"die Verbindung ist abgerissen"},
};

const char16_t* InGerman(std::u16string_view english) {
    const auto* const found = std::ranges::find(German, english, &Phrase::english);
    return found != std::end(German) ? found->own : nullptr;
}

void Replace(std::u16string& text) {
    if (const char16_t* const own = InGerman(text)) text = own;
}

}  // namespace

void Translate(platform::Resources& resources, std::u16string_view language) {
    if (language != u"German") return;
    platform::SetTranslation(InGerman);
    for (int32_t id = 0; id <= UINT16_MAX; ++id) {
        if (const std::u16string* const known = resources.Text(static_cast<uint16_t>(id))) {
            std::u16string text = *known;
            Replace(text);
            resources.AddText(static_cast<uint16_t>(id), std::move(text));
        }
        if (const platform::DialogTemplate* const known = resources.Dialog(id)) {
            platform::DialogTemplate dialog = *known;
            Replace(dialog.title);
            for (platform::ControlTemplate& each : dialog.controls)
                Replace(each.text);
            resources.AddDialog(id, std::move(dialog));
        }
    }
}

}  // namespace launcher
