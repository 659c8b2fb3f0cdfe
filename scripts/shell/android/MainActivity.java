import android.content.Intent;
import android.database.Cursor;
import android.net.Uri;
import android.os.Bundle;
import android.os.Environment;
import android.provider.OpenableColumns;
import android.util.Log;
import android.webkit.WebSettings;
import com.getcapacitor.BridgeActivity;
import java.io.File;
import java.io.FileOutputStream;
import java.io.IOException;
import java.io.InputStream;
import java.io.OutputStream;

/** Hands a file from another app to the page as iOS does: as the file:// address of a copy. */
public class MainActivity extends BridgeActivity {

    /** Tell the page that a file is being copied, and that what came is no file: see src/runtime/incoming.ts. */
    private static final Uri COMING = Uri.parse("content://coming");
    private static final Uri NO_FILE = Uri.parse("content://none");

    /** Percent. With larger letters the screens break. */
    private static final int LARGEST_TEXT = 200;

    @Override
    protected void onCreate(Bundle state) {
        Intent launch = getIntent();
        boolean shared = isShare(launch);
        // An app that is reopened gets its last intent again: an old file, or a notification tapped long ago.
        boolean repeated = state != null || (launch.getFlags() & Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY) != 0;
        // Capacitor would keep a shared file's address and put it into every launcher shortcut.
        if (shared || repeated) setIntent(new Intent(Intent.ACTION_MAIN));
        super.onCreate(state);
        removeTakenPhotos();
        if (shared && !repeated) onNewIntent(launch);
    }

    @Override
    protected void load() {
        super.load();
        WebSettings settings = getBridge().getWebView().getSettings();
        settings.setTextZoom(Math.min(settings.getTextZoom(), LARGEST_TEXT));
    }

    /** The web view has the camera write here. The page that took a photo is gone by now. */
    private void removeTakenPhotos() {
        File folder = getExternalFilesDir(Environment.DIRECTORY_PICTURES);
        File[] photos = folder == null ? null : folder.listFiles();
        if (photos == null) return;
        for (File photo : photos) photo.delete();
    }

    @Override
    protected void onNewIntent(Intent intent) {
        if (!isShare(intent)) {
            super.onNewIntent(intent);
            return;
        }
        // A film takes a while to copy, and the screen must not stand still meanwhile.
        tell(COMING);
        new Thread(() -> {
            Uri file = receive(intent);
            runOnUiThread(() -> tell(file));
        }).start();
    }

    private void tell(Uri address) {
        if (!isDestroyed()) super.onNewIntent(new Intent(Intent.ACTION_VIEW, address));
    }

    private static boolean isShare(Intent intent) {
        if (intent == null) return false;
        String scheme = intent.getScheme();
        return Intent.ACTION_SEND.equals(intent.getAction()) || "content".equalsIgnoreCase(scheme) || "file".equalsIgnoreCase(scheme);
    }

    private Uri receive(Intent intent) {
        try {
            Uri source = intent.getData();
            if (Intent.ACTION_SEND.equals(intent.getAction())) source = intent.getParcelableExtra(Intent.EXTRA_STREAM);
            // A file:// address could name this app's private files.
            if (source == null || !"content".equals(source.getScheme())) return NO_FILE;
            return Uri.fromFile(copy(source));
        } catch (IOException | RuntimeException error) {
            Log.w("MainActivity", "The shared file can't be read", error);
            return NO_FILE;
        }
    }

    private File copy(Uri source) throws IOException {
        File folder = new File(getCacheDir(), "shared/" + System.currentTimeMillis());
        folder.mkdirs();
        // The other app chooses the name, so it must not lead into another folder.
        File target = new File(folder, new File(nameOf(source)).getName());
        try (InputStream in = getContentResolver().openInputStream(source); OutputStream out = new FileOutputStream(target)) {
            byte[] buffer = new byte[64 * 1024];
            for (int count; (count = in.read(buffer)) != -1; ) out.write(buffer, 0, count);
        }
        return target;
    }

    private String nameOf(Uri source) {
        String[] columns = { OpenableColumns.DISPLAY_NAME };
        try (Cursor row = getContentResolver().query(source, columns, null, null, null)) {
            int column = row != null && row.moveToFirst() ? row.getColumnIndex(columns[0]) : -1;
            return column >= 0 && !row.isNull(column) ? row.getString(column) : source.getLastPathSegment();
        }
    }
}
